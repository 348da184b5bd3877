/*
 * Collects a reason, and for a duplicate also the case to keep, and sends one decision on a case.
 * The button hands `submit` to the shared action hook, which supplies the busy state and the
 * failure shown above the buttons. `submit` may first read the case again, then makes the one call
 * that belongs to `form`, and reports through `onDone` only after a reply that contains a case.
 * Until then the typed text and the choice stay in this component, so a failed attempt can be
 * repeated.
 */
import { useState } from 'react';
import { Text } from 'react-native';
import { heading } from '../kit/accessibility';
import { ErrorText } from '../kit/phone/phoneControls';
import { useUiStyles } from '../kit/phone/ui';
import { t } from '../language/i18n';
import { useLoad } from '../lib/useLoad';
import { ApiError, malformedReply } from '../model/errors';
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
import { type CaseAction, keptCaseOptions } from './supervisionRules';
import { caseLine, supervisionErrorText } from './supervisionTexts';

const MAX_REASON = 200;
const MAX_LISTED = 200;

interface ActionFormProps extends CaseProps {
  form: Exclude<CaseAction, 'withdraw'>;
  label: string;
  onClose: () => void;
}

export function ActionForm({ host, row, form, label, onDone, onClose }: ActionFormProps) {
  const styles = useUiStyles();
  const { request } = host;
  const { death_id: deathId, unique_id } = row;
  const [typed, setTyped] = useState('');
  const [chosen, setChosen] = useState<string>();
  const { busy, failure, send } = useSupervisionAction(host);
  const isDuplicate = form === 'duplicate';
  // Only the duplicate form has a case to pick, so the other forms pass null instead of
  // dependencies. The server's suggestions and the plain list are fetched together, and
  // keptCaseOptions merges them.
  const others = useLoad(
    isDuplicate ? [request, row] : null,
    async () => {
      const [possible, { cases = [] }] = await Promise.all([
        api.getPossibleDuplicates(request, deathId),
        api.listCases(request, { limit: MAX_LISTED }),
      ]);
      return keptCaseOptions(row, possible, cases);
    },
    { errorText: (failure) => supervisionErrorText(failure, host.errorText) },
  );
  const options = (others.data ?? []).map((other) => ({ value: other.death_id, label: caseLine(other, ' — ') }));
  // The choice is looked up in the current options. If a reload drops the chosen case, `kept`
  // becomes undefined and the button is disabled, so a case that is no longer offered cannot be
  // sent.
  const kept = options.find(({ value }) => value === chosen)?.value;
  const reason = typed.trim();
  const needsReason = form === 'cancel' || form === 'reopen';

  async function submit(): Promise<void> {
    // A case already shown as submitted skips this extra read, because its interview was known
    // when the decision was made.
    if (row.state !== 'submitted') {
      const { case: now } = await api.getCaseDetail(request, deathId);
      // Its interview has come in since, or a colleague has reopened the case: the decision would set that interview aside.
      if (now?.state === 'submitted') throw new ApiError(409, 'wrong_state');
    }
    // These are functions so that only the one named by `form` runs. The empty string for `kept`
    // is there for the types, as the button stays disabled without a choice.
    const reply = await {
      confirm: () => api.resolveFlag(request, deathId, true, reason),
      reject: () => api.resolveFlag(request, deathId, false, reason),
      duplicate: () => api.markDuplicate(request, deathId, kept ?? '', reason),
      cancel: () => api.cancelCase(request, deathId, reason),
      reopen: () => api.reopenCase(request, deathId, reason),
    }[form]();
    // Throwing before `onDone` keeps the form open with its input.
    if (!reply?.case) throw malformedReply();
    // A flag still pending in the reply means that the decision has yet to be confirmed, so the
    // message says that it waits instead of that it is saved.
    onDone(t(reply.case.pending_flag ? 'supervisionDuplicateWaiting' : 'supervisionSaved', { unique_id }));
  }

  return (
    <FormBox>
      <TextEntry
        label={t(needsReason ? 'supervisionReasonRequired' : 'supervisionReasonOptional')}
        value={typed}
        maxLength={MAX_REASON}
        onChange={setTyped}
      />
      <ReasonWarning />
      {isDuplicate && (
        <>
          <Text {...heading(3)} style={styles.headline}>
            {t('supervisionKeptCase')}
          </Text>
          {row.state === 'submitted' && <Text style={styles.muted}>{t('supervisionSubmittedDupNote')}</Text>}
          {options.length > 0 ? (
            <SingleChoice
              name="supervision-keep"
              label={t('supervisionKeepPicker')}
              options={options}
              value={kept}
              onChange={setChosen}
            />
          ) : (
            <Text style={styles.muted}>{t(others.loading ? 'supervisionLoadingCases' : 'supervisionNoOtherCase')}</Text>
          )}
        </>
      )}
      <ErrorText text={failure.text ? '' : others.error?.text} />
      <ActionFailure failure={failure} onReload={() => onDone('')} />
      <FormButtons
        label={label}
        testID="supervision-send"
        loading={busy}
        disabled={(needsReason && !reason) || (isDuplicate && !kept)}
        onPress={() => send(submit)}
        onClose={onClose}
      />
    </FormBox>
  );
}
