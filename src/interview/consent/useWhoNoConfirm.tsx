import type { UniversalWhoVaSession } from '@corvelle/quellform/surface';
import { type ReactNode, useCallback, useRef, useState } from 'react';
import type { Answers } from '../../model/draft';
import { CONSENT_QUESTION, isRefused } from '../../store/consent/consentAnswers';
import { ConfirmRefusal } from './ConfirmRefusal';

/** What is asked of the running questionnaire. */
type AnsweredForm = Pick<UniversalWhoVaSession, 'data' | 'replaceData'>;

interface WhoNoConfirm {
  onReady(form: AnsweredForm): void;
  /** False when the respondent has refused: the caller then waits for the dialog's outcome. */
  onChange(answers: Answers): boolean;
  dialog: ReactNode;
}

/** Asks before a "no" to the consent question deletes the interview. Shared with the browser front end. */
export function useWhoNoConfirm({
  onConfirmed,
  onReverted,
}: {
  onConfirmed: () => void;
  onReverted: () => void;
}): WhoNoConfirm {
  const [open, setOpen] = useState(false);
  const form = useRef<AnsweredForm>(undefined);
  const lastGood = useRef<Answers>(undefined);

  const onReady = useCallback((ready: AnsweredForm) => {
    form.current = ready;
    if (!isRefused(ready.data)) lastGood.current = ready.data;
  }, []);
  const onChange = useCallback((answers: Answers) => {
    const refused = isRefused(answers);
    if (refused) setOpen(true);
    else lastGood.current = answers;
    return !refused;
  }, []);

  function revert(): void {
    setOpen(false);
    const { [CONSENT_QUESTION]: _, ...others } = form.current?.data ?? {};
    form.current?.replaceData(lastGood.current ?? others);
    onReverted();
  }

  const dialog = open && (
    <ConfirmRefusal
      onConfirm={() => {
        setOpen(false);
        onConfirmed();
      }}
      onCancel={revert}
    />
  );
  return { onReady, onChange, dialog };
}
