import { usePathname } from 'expo-router';
import { useEffect, useState } from 'react';
import { useAppState } from '../../app-state/appState';
import { ConfirmDialog } from '../../kit/ConfirmDialog';
import { t } from '../../language/i18n';
import { getPerformanceTelemetryChoice, setPerformanceTelemetryEnabled } from '../../server/telemetry';

/** Where nobody is typing a PIN, an answer or a registration that the question would take the focus from. */
const RESTING_PLACES = ['/', '/worklist', '/standalone'];

/**
 * Asks once whether usage and crash counts may be sent. A new phone has its language, its server and a PIN to ask for
 * first, so this waits for the next start.
 */
export function TelemetryPrompt() {
  const { accounts } = useAppState();
  const pathname = usePathname();
  const [isNewPhone] = useState(accounts.length === 0);
  const [asking, setAsking] = useState(false);
  useEffect(() => {
    if (isNewPhone) return;
    let shown = true;
    getPerformanceTelemetryChoice().then(
      (choice) => shown && setAsking(choice === 'unasked'),
      () => {},
    );
    return () => {
      shown = false;
    };
  }, [isNewPhone]);

  function answer(on: boolean): void {
    setAsking(false);
    setPerformanceTelemetryEnabled(on).catch(() => {});
  }
  return (
    asking &&
    RESTING_PLACES.includes(pathname) && (
      <ConfirmDialog
        title={t('telemetryPromptTitle')}
        message={t('telemetryPromptBody')}
        confirmLabel={t('telemetryPromptOn')}
        cancelLabel={t('telemetryPromptOff')}
        onConfirm={() => answer(true)}
        onCancel={() => answer(false)}
      />
    )
  );
}
