/*
 * Asks the release question through showAlert, so the caller gets no element to render and dialog
 * is null.
 */
import { t } from '../language/i18n';
import { showAlert } from '../platform/dialogs';
import type { ReleaseAsker } from './releaseQuestion';

export const useReleaseQuestion = (): ReleaseAsker => ({
  ask: ({ title, message, confirmLabel, onRelease }) =>
    showAlert(title, message, [
      { text: t('codeNowKeepCase'), style: 'cancel' },
      { text: confirmLabel, style: 'destructive', onPress: onRelease },
    ]),
  dialog: null,
});
