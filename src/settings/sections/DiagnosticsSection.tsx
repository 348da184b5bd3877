/*
 * Offers an export of recorded errors and a switch for performance telemetry. The two share a card
 * but no state: the export reports its outcome in toasts, while the switch keeps its own state and
 * shows a failed save as a notice below it.
 */
import { useState } from 'react';
import { View } from 'react-native';
import { errorText } from '../../kit/errorText';
import { Button } from '../../kit/phone/phoneControls';
import { ListRow, Notice } from '../../kit/phone/phoneLists';
import { useToast } from '../../kit/toasts';
import { useAction } from '../../kit/useAction';
import { t } from '../../language/i18n';
import { useLoad } from '../../lib/useLoad';
import { getPerformanceTelemetryEnabled, setPerformanceTelemetryEnabled } from '../../server/telemetry';
import { exportErrors } from '../errorExport';
import { RowSwitch, RowsCard, rowStyles } from '../rows';

function TelemetrySettings() {
  const stored = useLoad([], getPerformanceTelemetryEnabled);
  // Undefined until the user flips the switch; from then on it overrides the stored value. Stored
  // false and flipped on shows true at once; if that save fails, `on` becomes false and the notice
  // appears.
  const [choice, setChoice] = useState<{ on: boolean; failed?: true }>();

  function change(on: boolean): void {
    // Set before the save, so the switch moves without waiting. It also drops an earlier `failed`,
    // which hides the notice while a retry runs. The retry button saves false, matching what the
    // switch shows by then.
    setChoice({ on });
    // Whatever was asked: when in doubt nothing is sent.
    setPerformanceTelemetryEnabled(on).catch(() => setChoice({ on: false, failed: true }));
  }

  return (
    <>
      <ListRow
        label={t('telemetryTitle')}
        trailing={
          <RowSwitch
            label={t('telemetryTitle')}
            hint={t('telemetryDescription')}
            value={choice?.on ?? stored.data ?? false}
            onChange={change}
          />
        }
      />
      {choice?.failed && (
        <View style={rowStyles.form}>
          <Notice
            tone="error"
            action={<Button kind="secondary" size="sm" label={t('telemetryRetry')} onPress={() => change(false)} />}
          >
            {t('telemetrySaveError')}
          </Notice>
        </View>
      )}
    </>
  );
}

export function DiagnosticsSection() {
  const toast = useToast();
  const { busy, run } = useAction();

  async function shareErrors(): Promise<void> {
    try {
      // A count of 0 is an ordinary result and gets a neutral toast. Failures are caught below, so
      // `run` is here for its busy flag, which disables the row meanwhile.
      const count = await exportErrors();
      if (count > 0) toast.show({ kind: 'success', text: t('exportErrorsShared', { count }) });
      else toast.show({ kind: 'info', text: t('exportErrorsNone') });
    } catch (error) {
      toast.show({ kind: 'error', text: errorText(error) });
    }
  }

  return (
    <RowsCard label={t('settingsSectionDiagnostics')} footer={t('telemetryDescription')}>
      <ListRow action label={t('exportErrors')} disabled={busy} onPress={() => void run(shareErrors)} />
      <TelemetrySettings />
    </RowsCard>
  );
}
