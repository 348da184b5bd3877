/** The coder's and the reviewer's queue, on the phone and in the browser. */
import { type ComponentType, type ReactNode, useRef } from 'react';
import { Text, View } from 'react-native';
import type { WorkspaceIdentity } from '../coding/contracts/workspace';
import { Button, ErrorText } from '../kit/phone/phoneControls';
import { Card } from '../kit/phone/phoneLists';
import { Screen, useUiStyles } from '../kit/phone/ui';
import { ProjectSelect } from '../kit/Select';
import { t } from '../language/i18n';
import { ActiveCaseCard, CodedCaseCard, PickCard, type QueueParts, ReviewCard } from './caseCards';
import { QueueFilterBox, useQueueFilters } from './QueueFilterBox';
import { type CodingChoices, CodingHead, ReviewingHead } from './queueHeads';
import { LoadingMark, useQueueStyles } from './queueParts';
import { noCodingCasesText, noReviewCasesText, QUEUE_PAGE_SIZE, type QueuePosition } from './queueRules';
import { type QueueProps, useQueue } from './useQueue';
import { useQueueActions } from './useQueueActions';

export interface QueueScreenProps extends QueueProps, CodingChoices {
  onOpen: (identity: WorkspaceIdentity) => void;
  /** Stands above the queue. */
  lead?: ReactNode;
  Shell?: ComponentType<{ title: string; headerAction: ReactNode; children: ReactNode }> | undefined;
}

function Pager({ queue, actions }: QueueParts) {
  const styles = useUiStyles();
  const sheet = useQueueStyles();
  const button = (label: string, isOffered: boolean, onPress: () => void) => (
    <Button size="sm" kind="secondary" label={label} disabled={actions.locked || !isOffered} onPress={onPress} />
  );
  return (
    <View style={sheet.pager}>
      {button('Previous', queue.offset > 0, queue.previous)}
      <Text style={styles.muted}>{`Page ${Math.floor(queue.offset / QUEUE_PAGE_SIZE) + 1}`}</Text>
      {button('Next', queue.hasNext, queue.next)}
    </View>
  );
}

export function QueueScreen({ Shell = Screen, lead, onOpen, ...props }: QueueScreenProps) {
  const styles = useUiStyles();
  const sheet = useQueueStyles();
  const queue = useQueue(props);
  const listHeight = useRef(0);
  const readFrom = useRef<{ position: QueuePosition; minHeight: number }>(undefined);
  const actions = useQueueActions(props.api, queue, (identity) => {
    const { position } = queue;
    readFrom.current = identity.mode === 'view' ? { position, minHeight: listHeight.current } : undefined;
    onOpen(identity);
  });
  const filtering = useQueueFilters(queue);
  const { projects, projectId, showHistory, modes, rows, message } = queue;
  const parts = { queue, actions };
  const isCoding = props.mode === 'coding';
  const showsList = !isCoding || showHistory || modes.pick || !modes.random;
  const showsFilters = showsList && (filtering.rows.length > 0 || (isCoding && showHistory));
  const CaseCard = isCoding ? (showHistory ? CodedCaseCard : PickCard) : ReviewCard;
  // After a look at a case the page loads again. Its list keeps its room meanwhile, so that the reader goes on there.
  const { position, minHeight } = readFrom.current ?? {};
  const room = !rows && !message && position === queue.position && { minHeight };
  const emptyText = isCoding ? noCodingCasesText(queue, modes) : noReviewCasesText(queue, queue.stats);

  return (
    <Shell title={isCoding ? 'Coding queue' : 'Review queue'} headerAction={null}>
      {lead}
      <ProjectSelect
        fieldRow
        projects={projects?.project_options.map((one) => ({ id: one.project_id, name: one.project_name })) ?? []}
        value={projectId ? [projectId] : []}
        disabled={actions.busy}
        onChange={([id]) => queue.chooseProject(id)}
      />
      {queue.loading && !queue.stats && <LoadingMark />}
      {message?.success ? <Text style={sheet.success}>{message.text}</Text> : <ErrorText text={message?.text} />}
      {queue.held && !queue.cachedAt && <ActiveCaseCard {...parts} />}
      <Card>
        {isCoding ? <CodingHead {...props} {...parts} /> : <ReviewingHead {...parts} />}
        {showsFilters && <QueueFilterBox {...filtering} />}
      </Card>
      {showsList && (filtering.passing.length > 0 || room) && (
        <View
          onLayout={({ nativeEvent }) => {
            listHeight.current = nativeEvent.layout.height;
          }}
          style={[{ gap: styles.body.gap }, room]}
        >
          {filtering.passing.map((item) => (
            <CaseCard key={item.va_sid} item={item} {...parts} />
          ))}
        </View>
      )}
      {projects?.station_coding_disabled && (
        <Text style={styles.muted} testID="coding-done-on-server">
          {t('codingDoneOnServer')}
        </Text>
      )}
      {showsList && rows && filtering.passing.length === 0 && (
        <Text style={sheet.empty}>{rows.length > 0 ? 'No cases match your filters.' : emptyText}</Text>
      )}
      {showsList && <Pager {...parts} />}
      {actions.dialog}
    </Shell>
  );
}
