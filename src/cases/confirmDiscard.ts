import { t } from '../language/i18n';
import { showAlert } from '../platform/dialogs';

/** A registration is gone for good once it is discarded, so the user is asked first. */
export function confirmDiscard(discard: () => void, question = t('registrationDiscardConfirm')): void {
  showAlert(t('discard'), question, [
    { text: t('cancel'), style: 'cancel' },
    { text: t('discard'), style: 'destructive', onPress: discard },
  ]);
}

/** Coding work that has not reached the server is on this phone only. */
export function confirmDropCoding(drop: () => void): void {
  showAlert(t('codingDropTitle'), t('codingDropMessage'), [
    { text: t('cancel'), style: 'cancel' },
    { text: t('dismiss'), style: 'destructive', onPress: drop },
  ]);
}

/** A refusal holds a queued registration back and empties its interviews, completed ones too. */
export function confirmQueuedRefusal(refuse: () => void): void {
  showAlert(t('queuedRefusalTitle'), t('queuedRefusalMessage'), [
    { text: t('cancel'), style: 'cancel' },
    { text: t('queuedRefusalAction'), style: 'destructive', onPress: refuse },
  ]);
}
