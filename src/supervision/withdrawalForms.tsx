/** Recording that a family withdrew its consent, and undoing a record that was a mistake. */
import { useState } from 'react';
import { Text } from 'react-native';
import { ConfirmDialog } from '../kit/ConfirmDialog';
import { Button, ErrorText } from '../kit/phone/phoneControls';
import { Row, useUiStyles } from '../kit/phone/ui';
import { t } from '../language/i18n';
import { localIsoDay } from '../lib/dates';
import * as api from './supervisionApi';
import {
  ActionFailure,
  FormBox,
  FormButtons,
  ReasonWarning,
  SingleChoice,
  TextEntry,
  useSupervisionAction,
} from './supervisionControls';
import type { CaseProps } from './supervisionHost';
import { channelLabel } from './supervisionTexts';

export function WithdrawalForm({ host, row, onDone, onClose }: CaseProps & { onClose: () => void }) {
  const { unique_id } = row;
  const [who, setWho] = useState('');
  const [day, setDay] = useState(() => localIsoDay());
  const [channel, setChannel] = useState<api.WithdrawalChannel>();
  const [reference, setReference] = useState('');
  const [note, setNote] = useState('');
  const [isConfirming, setConfirming] = useState(false);
  const { busy, failure, send } = useSupervisionAction(host);
  const label = t('supervisionRecordWithdrawal');

  async function record(): Promise<void> {
    setConfirming(false);
    if (!channel) return;
    await api.recordConsentWithdrawal(host.request, row.death_id, {
      requested_by: who.trim(),
      requested_on: day.trim(),
      channel,
      ...(reference.trim() && { contact_reference: reference.trim() }),
      ...(note.trim() && { note: note.trim() }),
    });
    onDone(t('supervisionWithdrawalSaved', { unique_id }));
  }

  return (
    <FormBox>
      <TextEntry label={t('supervisionWithdrawalRequestedBy')} value={who} maxLength={200} onChange={setWho} />
      <TextEntry label={t('supervisionWithdrawalRequestedOn')} value={day} maxLength={10} onChange={setDay} />
      <SingleChoice
        name="supervision-withdrawal-channel"
        label={t('supervisionWithdrawalChannel')}
        options={api.WITHDRAWAL_CHANNELS.map((value) => ({ value, label: channelLabel(value) }))}
        value={channel}
        onChange={setChannel}
      />
      <TextEntry
        label={t('supervisionWithdrawalReference')}
        value={reference}
        maxLength={100}
        onChange={setReference}
      />
      <TextEntry label={t('supervisionWithdrawalNote')} value={note} maxLength={2000} onChange={setNote} />
      <ReasonWarning />
      <ActionFailure failure={failure} onReload={() => onDone('')} />
      <FormButtons
        label={label}
        testID="supervision-send"
        loading={busy}
        disabled={!who.trim() || !/^\d{4}-\d{2}-\d{2}$/.test(day.trim()) || !channel}
        onPress={() => setConfirming(true)}
        onClose={onClose}
      />
      {isConfirming && (
        <ConfirmDialog
          destructive
          title={t('supervisionWithdrawalConfirmTitle')}
          message={t('supervisionWithdrawalConfirmMessage', { unique_id })}
          confirmLabel={label}
          onConfirm={() => send(record)}
          onCancel={() => setConfirming(false)}
        />
      )}
    </FormBox>
  );
}

export function WithdrawnBanner({ host, row, onDone }: CaseProps) {
  const styles = useUiStyles();
  const { consent_withdrawal: asked, unique_id } = row;
  const [isOpen, setOpen] = useState(false);
  const [reason, setReason] = useState('');
  const { busy, failure, send } = useSupervisionAction(host);
  const label = t('supervisionWithdrawalUndo');

  async function undo(): Promise<void> {
    await api.undoConsentWithdrawal(host.request, row.death_id, reason.trim());
    setOpen(false);
    onDone(t('supervisionSaved', { unique_id }));
  }

  return (
    <>
      <ErrorText text={t('supervisionWithdrawnBanner')} />
      {asked && (
        <Text style={styles.muted}>
          {t('supervisionWithdrawalDetail', {
            who: asked.requested_by,
            date: asked.requested_on,
            channel: channelLabel(asked.channel),
          })}
          {asked.note ? ` — ${asked.note}` : ''}
        </Text>
      )}
      {isOpen ? (
        <FormBox>
          <TextEntry label={t('supervisionWithdrawalUndoReason')} value={reason} maxLength={200} onChange={setReason} />
          <ActionFailure failure={failure} onReload={() => onDone('')} />
          <FormButtons
            label={label}
            testID="supervision-send"
            loading={busy}
            disabled={!reason.trim()}
            onPress={() => send(undo)}
            onClose={() => setOpen(false)}
          />
        </FormBox>
      ) : (
        <Row>
          <Button size="sm" kind="secondary" label={label} onPress={() => setOpen(true)} />
        </Row>
      )}
    </>
  );
}
