/** A diagnostic screen: shows whether this phone's engines start and answer, and how fast. */
import { useLocalSearchParams } from 'expo-router';
import { Text } from 'react-native';
import { useAppState } from '../../app-state/appState';
import { RedirectHome } from '../../app-state/goHome';
import type { SmartVaCheckReport } from '../../engines/smartva/engineCheck';
import { useEngineScreen } from '../../engines/useEngineScreen';
import { heading } from '../../kit/accessibility';
import { Button } from '../../kit/phone/phoneControls';
import { Card } from '../../kit/phone/phoneLists';
import { Screen, useUiStyles } from '../../kit/phone/ui';
import { useTheme } from '../../kit/theme/theme';
import { canUseOfflineCoding, isOrvoVariant } from '../../server/variant';
import { routeParam } from '../../shell/navigation';
import { SettingsNeeded } from '../SettingsNeeded';
import { useCodingAccount } from '../useCodingAccount';
import { WaitingScreen } from '../WaitingScreen';
import { caseLine, caseOutcome, timeText, verdict } from './checkTexts';
import { useEnabledAtOpening } from './useEnabledAtOpening';
import { type EngineChecks, useEngineChecks } from './useEngineChecks';

const TITLE = 'Offline engine check';

export function EngineCheck() {
  const { ready } = useAppState();
  const account = useCodingAccount();
  const askedUser = routeParam(useLocalSearchParams(), 'userId');
  const userId = account?.user_id ?? askedUser;
  const allowed = account !== undefined && canUseOfflineCoding(account);
  const { enabled, atOpening } = useEnabledAtOpening();
  const checks = useEngineChecks(ready && allowed && isOrvoVariant() && atOpening === true && enabled);
  useEngineScreen();

  if (!isOrvoVariant()) return <RedirectHome />;
  if (!ready) return <WaitingScreen title={TITLE} text="Checking account access…" />;
  if (!allowed) {
    const text = 'This account does not have offline coding access.';
    return <SettingsNeeded userId={userId} title={TITLE} text={text} buttonLabel="Settings" />;
  }
  return enabled ? <Checks {...checks} /> : <SettingsNeeded userId={userId} />;
}

function Checks({ steps, progress, report, run, running }: EngineChecks) {
  const styles = useUiStyles();
  const busy = running.icd11 || running.smartva;
  return (
    <Screen title={TITLE}>
      <Text style={styles.muted}>
        Experimental. Runs the on-phone ICD-11 / DORIS engine once. The first run copies and indexes the data (slow).
      </Text>
      <Button label="Run engine check" loading={running.icd11} disabled={busy} onPress={run.icd11} />
      <Button
        kind="secondary"
        label="Run SmartVA check"
        loading={running.smartva}
        disabled={busy}
        onPress={run.smartva}
      />
      <Text style={styles.muted}>WHO ICD-11 and DORIS data are included with app updates.</Text>
      {progress ? (
        <Text testID="engine-progress" style={styles.muted}>{`Starting the engine: ${progress}`}</Text>
      ) : null}
      {steps.map((step) => (
        <Card key={step.name} testID={`engine-step-${step.name}`}>
          <Verdict ok={step.ok} text={`${step.name}: ${verdict(step.ok)}`} />
          <Text style={styles.text}>{timeText(step, 1)}</Text>
          <Text style={styles.muted}>{step.note}</Text>
        </Card>
      ))}
      {running.smartva && !report && (
        <Text style={styles.muted}>Scoring synthetic adult, child, and neonate cases…</Text>
      )}
      {report && <SmartVaReport {...report} />}
    </Screen>
  );
}

function Verdict({ ok, text }: { ok: boolean; text: string }) {
  const styles = useUiStyles();
  const { ui } = useTheme();
  return (
    <Text {...heading(2)} style={[styles.headline, { color: ok ? ui.success : ui.destructiveText }]}>
      {text}
    </Text>
  );
}

function SmartVaReport({ ok, version, initMs, error, cases, warmRepeat }: SmartVaCheckReport) {
  const styles = useUiStyles();
  const lines = [
    `Process init: ${Math.round(initMs)} ms`,
    ...(error ? [`Code: ${error}`] : []),
    ...cases.map(caseLine),
    ...(warmRepeat ? [caseOutcome('adult warm repeat', warmRepeat)] : []),
  ];
  return (
    <Card testID="smartva-engine-check">
      <Verdict ok={ok} text={`SmartVA check: ${verdict(ok, 'passed')}`} />
      {version ? <Text style={styles.muted}>{version}</Text> : null}
      {lines.map((line) => (
        <Text key={line} style={styles.text}>
          {line}
        </Text>
      ))}
    </Card>
  );
}
