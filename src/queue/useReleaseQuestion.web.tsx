/*
 * Keeps the release question in state and returns the dialog that shows it, which the caller has
 * to render. Either answer clears the question, and with it the dialog.
 */
import { useState } from 'react';
import { ConfirmDialog } from '../kit/ConfirmDialog';
import { t } from '../language/i18n';
import type { ReleaseAsker, ReleaseQuestion } from './releaseQuestion';

export function useReleaseQuestion(): ReleaseAsker {
  const [question, ask] = useState<ReleaseQuestion>();
  const dialog = question && (
    <ConfirmDialog
      destructive
      title={question.title}
      message={question.message}
      confirmLabel={question.confirmLabel}
      cancelLabel={t('codeNowKeepCase')}
      onCancel={() => ask(undefined)}
      onConfirm={() => {
        // The question of this render stays readable after the state is cleared.
        ask(undefined);
        question.onRelease();
      }}
    />
  );
  return { ask, dialog };
}
