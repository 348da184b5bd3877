import type { UniversalWhoVaSession, ValidationResult } from '@corvelle/quellform/browser';
import { type RefObject, useState } from 'react';
import { isPartialOutcome } from '../../interview/revision/revisionReasons';
import { ConfirmDialog } from '../../kit/ConfirmDialog';
import { t } from '../../language/i18n';

/** Who has recorded that the interview ended early is asked whether that is all, not for every open answer. */
export function useEarlyEnd(
  form: RefObject<UniversalWhoVaSession | undefined>,
  complete: (result: ValidationResult) => void,
) {
  const [isAsking, setAsking] = useState(false);

  function finish(): void {
    setAsking(false);
    const { current: session } = form;
    if (!session) return;
    session.dropIgnoredAnswers();
    session.end();
    complete(session.validate());
  }

  return {
    /** True when the form need not list what is missing. */
    onValidation(_: unknown, atEnd: boolean): boolean {
      const endedEarly = atEnd && isPartialOutcome(form.current?.data.interview_outcome);
      if (endedEarly) setAsking(true);
      return endedEarly;
    },
    dialog: isAsking && (
      <ConfirmDialog
        title={t('finishIncompleteTitle')}
        message={t('finishIncompleteNow')}
        confirmLabel={t('finishIncomplete')}
        cancelLabel={t('stay')}
        onConfirm={finish}
        onCancel={() => setAsking(false)}
      />
    ),
  };
}
