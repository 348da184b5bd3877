/** The state of a case's SmartVA run, with a button to run it. */
import { useEffect, useState } from 'react';
import { Text } from 'react-native';
import type { SmartvaRunState } from '../../coding/contracts/smartva';
import { errorText } from '../../kit/errorText';
import { Button, ErrorText } from '../../kit/phone/phoneControls';
import { Card } from '../../kit/phone/phoneLists';
import { useUiStyles } from '../../kit/phone/ui';
import { useInFront } from '../../lib/useInFront';
import { useLatest } from '../../lib/useLatest';
import { PanelHeading } from '../panels/PanelHeading';
import type { SmartvaState } from './smartvaFollower';
import type { SmartvaInput, SmartvaLifecycleState } from './useSmartvaLifecycle';

const STATES: Record<SmartvaRunState, { label: string; action?: string }> = {
  not_requested: { label: 'Not requested', action: 'Run SmartVA' },
  queued: { label: 'Queued' },
  running: { label: 'Running' },
  done: { label: 'Done', action: 'Regenerate' },
  failed: { label: 'Failed', action: 'Run again' },
};

interface SmartvaStatusPanelProps extends SmartvaInput {
  /** Whether the current assessment step shows the result. */
  resultVisible?: boolean | undefined;
  visible?: boolean | undefined;
  /** Without one the panel sends the run request itself, and doesn't poll. */
  lifecycle?: SmartvaLifecycleState | undefined;
}

function useOwnRun({ api, identity: { vaSid, mode }, status, canRun, visible, onChanged }: SmartvaStatusPanelProps) {
  const [state, setState] = useState<Partial<SmartvaState>>({});
  const latest = useLatest();
  const inFront = useInFront();

  // biome-ignore lint/correctness/useExhaustiveDependencies: a request belongs to what the panel showed at the time
  useEffect(() => {
    setState({});
    return latest.cancel;
  }, [latest, api, vaSid, mode, status, canRun, visible, inFront]);

  async function run(regenerate: boolean) {
    const isCurrent = latest.start();
    setState({ status: state.status, busy: true });
    try {
      const reply = await api.runSmartva(vaSid, regenerate);
      if (!isCurrent()) return;
      if (reply.va_sid !== vaSid) return setState({ status: state.status, error: 'SmartVA could not be queued.' });
      const message = 'SmartVA has been queued. Reload this page in a minute to see the result.';
      setState({ status: reply.status, message });
      onChanged();
    } catch (error) {
      if (isCurrent()) setState({ status: state.status, error: errorText(error) });
    }
  }
  return { ...state, run };
}

export function SmartvaStatusPanel(props: SmartvaStatusPanelProps) {
  const { identity, lifecycle, resultVisible = false, visible = true } = props;
  const styles = useUiStyles();
  const own = useOwnRun(props);
  const source = lifecycle ?? own;
  const status = source.status ?? props.status;
  const canRun = source.canRun ?? props.canRun;
  if (!visible || status === undefined || canRun === undefined) return null;
  const { label, action } = STATES[status];
  const done = status === 'done';
  const whereShown = resultVisible
    ? ' (result shown in the assessment steps)'
    : ' (result not displayed in this assessment step)';
  return (
    <Card testID="smartva-status-panel">
      <PanelHeading>SmartVA</PanelHeading>
      <Text testID="smartva-status-text" style={styles.text}>
        Status: <Text style={styles.fieldLabel}>{label}</Text>
        {done && <Text style={styles.muted}>{whereShown}</Text>}
      </Text>
      {canRun && action && identity.mode !== 'view' && (
        <Button
          label={action}
          kind={done ? 'secondary' : 'primary'}
          loading={source.busy}
          onPress={() => void source.run(done)}
        />
      )}
      {source.message ? <Text style={styles.muted}>{source.message}</Text> : null}
      <ErrorText text={source.error} />
    </Card>
  );
}
