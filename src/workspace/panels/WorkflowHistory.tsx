/** What happened to a case, one page of events at a time, the latest first. */
import { StyleSheet, Text, View } from 'react-native';
import type { WorkflowEventRecord, WorkflowEventsPage } from '../../coding/contracts/workflowEvents';
import { Button } from '../../kit/phone/phoneControls';
import { Card } from '../../kit/phone/phoneLists';
import { SkeletonCards, StateView } from '../../kit/phone/stateViews';
import { useUiStyles } from '../../kit/phone/ui';
import { spacing, useTheme } from '../../kit/theme/theme';
import { formatWhen } from '../../language/dateText';
import { humanizeKey } from './answerText';
import { PanelHeading } from './PanelHeading';

export interface WorkflowHistoryProps {
  events: WorkflowEventsPage | undefined;
  /** With which the shown page was requested; none for the latest page. */
  cursor: string | undefined;
  loading: boolean;
  error: string;
  onOlder: () => void;
  onLatest: () => void;
  onRetry: () => void;
}

export function WorkflowHistory({ events: page, cursor, loading, error, ...actions }: WorkflowHistoryProps) {
  const styles = useUiStyles();
  const button = { kind: 'secondary', disabled: loading } as const;
  return (
    <Card>
      <PanelHeading>Workflow history</PanelHeading>
      {loading && !page && <SkeletonCards count={2} />}
      {error !== '' && (
        <StateView
          kind="error"
          title={error}
          actionLabel="Retry workflow history"
          onAction={loading ? undefined : actions.onRetry}
        />
      )}
      {page?.events.length === 0 && <StateView title="No workflow events." />}
      {page && page.events.length > 0 && (
        <View>
          {page.events.map((event) => (
            <EventRow key={event.event_id} event={event} />
          ))}
        </View>
      )}
      {cursor !== undefined && <Button {...button} label="Latest events" onPress={actions.onLatest} />}
      {page?.next_cursor ? <Button {...button} label="Load older events" onPress={actions.onOlder} /> : null}
      {loading && page && <Text style={styles.muted}>Loading workflow history…</Text>}
    </Card>
  );
}

function EventRow({ event }: { event: WorkflowEventRecord }) {
  const { ui } = useTheme();
  const styles = useUiStyles();
  const from = event.previous_state ? humanizeKey(event.previous_state) : 'Start';
  const by = event.actor_role ? ` · ${humanizeKey(event.actor_role)}` : '';
  return (
    <View style={[sheet.event, { borderBottomColor: ui.separator }]}>
      <Text style={styles.text}>{`${from} → ${humanizeKey(event.current_state)}`}</Text>
      <Text style={styles.muted}>{formatWhen(event.event_created_at) + by}</Text>
      {event.transition_reason ? <Text style={styles.muted}>{humanizeKey(event.transition_reason)}</Text> : null}
    </View>
  );
}

const sheet = StyleSheet.create({
  event: { minHeight: 56, paddingVertical: spacing.xs, borderBottomWidth: StyleSheet.hairlineWidth },
});
