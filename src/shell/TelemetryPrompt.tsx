import { useEffect, useState } from 'react';
import { ConfirmDialog } from '../kit/ConfirmDialog';
import { t } from '../language/i18n';
import { getPerformanceTelemetryChoice, setPerformanceTelemetryEnabled } from '../server/telemetry';

/** Asks once whether usage and crash counts may be sent. */
export function TelemetryPrompt() {
  const [asking, setAsking] = useState(false);
  useEffect(() => {
    let shown = true;
    getPerformanceTelemetryChoice().then(
      (choice) => shown && setAsking(choice === 'unasked'),
      () => {},
    );
    return () => {
      shown = false;
    };
  }, []);

  function answer(on: boolean): void {
    setAsking(false);
    setPerformanceTelemetryEnabled(on).catch(() => {});
  }
  return (
    asking && (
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
