/*
 * Shows a button for each decision that a case allows and the form of the one that is chosen. The
 * rules decide what is offered, this component remembers which form is open, and the form does the
 * sending. A case with withdrawn consent gets a banner instead.
 */
import { useState } from 'react';
import { Button } from '../kit/phone/phoneControls';
import { Row } from '../kit/phone/ui';
import { t } from '../language/i18n';
import { ActionForm } from './ActionForm';
import type { CaseProps } from './supervisionHost';
import { type CaseAction, offeredActions } from './supervisionRules';
import { WithdrawalForm, WithdrawnBanner } from './withdrawalForms';

const LABELS: Record<CaseAction, string> = {
  confirm: 'supervisionConfirmFlag',
  reject: 'supervisionRejectFlag',
  duplicate: 'supervisionMarkDuplicate',
  cancel: 'supervisionCancelCase',
  reopen: 'supervisionReopen',
  withdraw: 'supervisionRecordWithdrawal',
};

/** The decisions that a case allows, each with its form. */
export function SupervisionActions({ host, row, onDone }: CaseProps) {
  const [chosen, setChosen] = useState<CaseAction>();
  // This return has to stay below `useState`, since hooks must run in the same order on every
  // render.
  if (row.consent_withdrawn) return <WithdrawnBanner {...{ host, row, onDone }} />;
  const actions = offeredActions(row, host.consentWithdrawal);
  if (actions.length === 0) return null;

  // The choice counts only while it is still offered, so a form disappears when the reloaded case
  // no longer allows its action.
  const open = actions.find((action) => action === chosen);
  const onClose = () => setChosen(undefined);
  const formProps = {
    host,
    row,
    onClose,
    // The reloaded case may offer the same action again, or never arrive.
    onDone(message: string) {
      onClose();
      onDone(message);
    },
  };
  // The key on ActionForm mounts a new form for each action, so a reason typed for cancelling is
  // not carried over to reopening.
  return (
    <>
      <Row>
        {actions.map((action) => (
          <Button
            key={action}
            size="sm"
            kind={action === open ? 'primary' : 'secondary'}
            label={t(LABELS[action])}
            expanded={action === open}
            onPress={() => setChosen(action === open ? undefined : action)}
          />
        ))}
      </Row>
      {open === 'withdraw' ? (
        <WithdrawalForm {...formProps} />
      ) : (
        open && <ActionForm key={open} {...formProps} form={open} label={t(LABELS[open])} />
      )}
    </>
  );
}
