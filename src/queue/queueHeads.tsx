/** What stands above the filters: counts, tabs, and for a coder the languages and the way to a random case. */
import { Text, View } from 'react-native';
import { heading } from '../kit/accessibility';
import { Button, SegmentedControl } from '../kit/phone/phoneControls';
import { Row, useUiStyles } from '../kit/phone/ui';
import { Touchable } from '../kit/Touchable';
import { formatDisplayTimestamp } from '../language/dateText';
import { t } from '../language/i18n';
import type { QueueParts } from './caseCards';
import { codingLanguageLines, trainingQueueCounts } from './codingLanguages';
import { RefreshIcon, StatTiles, useQueueStyles } from './queueParts';
import { availabilityText, codingTiles, countIn, reviewingTiles, type TrainingQueue } from './queueRules';

export interface CodingChoices {
  trainingQueue?: TrainingQueue | undefined;
  /** Without it no switch is shown. */
  onTrainingQueue?: ((queue: TrainingQueue) => void) | undefined;
  onEditLanguages?: (() => void) | undefined;
}

function TitleRow({ title, counts, queue, actions }: QueueParts & { title: string; counts: string }) {
  const styles = useUiStyles();
  const sheet = useQueueStyles();
  return (
    <View style={sheet.titleRow}>
      <View style={sheet.grow}>
        <Text {...heading(2)} style={styles.headline}>
          {title}
        </Text>
        {/* After a failed load nothing is "loading" any more, and without a network nothing is "ready". */}
        {(queue.stats || queue.loading) && !queue.cachedAt && <Text style={styles.muted}>{counts}</Text>}
      </View>
      <RefreshIcon disabled={actions.locked} loading={queue.loading} onPress={queue.refreshCases} />
    </View>
  );
}

const Tabs = ({ historyLabel, queue, actions }: QueueParts & { historyLabel: string }) => (
  <SegmentedControl
    accessibilityLabel="Cases"
    options={[
      { value: 'available', label: 'Available' },
      { value: 'history', label: historyLabel },
    ]}
    value={queue.showHistory ? 'history' : 'available'}
    disabled={actions.busy}
    onChange={(tab) => queue.chooseTab(tab === 'history')}
  />
);

function Languages({ queue, onEditLanguages }: Pick<QueueParts, 'queue'> & CodingChoices) {
  const styles = useUiStyles();
  const sheet = useQueueStyles();
  const lines = codingLanguageLines(queue.stats);
  if (!lines) return null;
  return (
    <View testID="coding-languages">
      <Row>
        <Text style={styles.muted}>{lines.mine}</Text>
        {onEditLanguages && (
          <Touchable
            accessibilityRole="link"
            accessibilityLabel={t('queueLanguagesEdit')}
            hitSlop={12}
            onPress={onEditLanguages}
            testID="coding-languages-edit"
            style={{ minWidth: 24 }}
          >
            <Text style={sheet.pencil}>✎</Text>
          </Touchable>
        )}
      </Row>
      {lines.pending ? (
        <Text style={styles.muted} testID="coding-pending-languages">
          {lines.pending}
        </Text>
      ) : null}
    </View>
  );
}

const TRAINING_TEXTS = [
  ['standard', 'trainingQueueStandard', 'trainingQueueStandardCount'],
  ['own', 'trainingQueueOwn', 'trainingQueueOwnCount'],
] as const;

function TrainingQueues({ queue, actions, trainingQueue = 'standard', onTrainingQueue }: QueueParts & CodingChoices) {
  const styles = useUiStyles();
  const sheet = useQueueStyles();
  const counts = trainingQueueCounts(queue.trainingStats);
  if (!counts || !onTrainingQueue) return null;
  return (
    <View style={sheet.tiles} testID="training-queues">
      {TRAINING_TEXTS.map(([name, label, progress]) => {
        const count = counts[name];
        const isInUse = name === trainingQueue;
        if (!count) return null;
        return (
          <View key={name} style={{ gap: 4, flexGrow: 1, flexShrink: 1 }}>
            <Button
              size="sm"
              kind={isInUse ? 'primary' : 'secondary'}
              label={t(label)}
              pressed={isInUse}
              disabled={actions.locked}
              onPress={() => !isInUse && onTrainingQueue(name)}
              testID={`training-queue-${name}`}
            />
            <Text style={styles.muted}>{t(progress, { x: count.coded, y: count.total })}</Text>
          </View>
        );
      })}
    </View>
  );
}

export function CodingHead(props: QueueParts & CodingChoices) {
  const { queue, actions } = props;
  const { modes, codingStats, cachedAt } = queue;
  const styles = useUiStyles();
  const hasRandomCases = codingStats?.has_random_mode === true && (countIn(codingStats, 'random_ready') ?? 0) > 0;
  const title = modes.random ? 'Random allocation' : 'Pick a case';
  return (
    <>
      <TitleRow {...props} title={cachedAt ? 'My coded cases' : title} counts={availabilityText(codingStats, modes)} />
      <Languages {...props} />
      <TrainingQueues {...props} />
      {codingStats && <StatTiles tiles={codingTiles(codingStats, modes)} />}
      {modes.random && (modes.pick || !queue.showHistory) && !cachedAt && (
        <Button
          size="sm"
          label="Start a random case"
          disabled={!actions.canTake || !hasRandomCases}
          loading={actions.busy}
          onPress={actions.allocateRandom}
        />
      )}
      {modes.pick || modes.random ? (
        <Tabs {...props} historyLabel="My coded cases" />
      ) : (
        <Text style={styles.muted}>My coded cases</Text>
      )}
      {cachedAt ? (
        <Text style={styles.muted} testID="cached-coding-history">
          {`Saved on this phone · last updated ${formatDisplayTimestamp(cachedAt)} · read only`}
        </Text>
      ) : null}
    </>
  );
}

export function ReviewingHead(props: QueueParts) {
  const { stats } = props.queue;
  const counts = stats ? `${stats.available} available · ${stats.completed} completed` : 'Queue counts are loading.';
  return (
    <>
      <TitleRow {...props} title="Reviewer queue" counts={counts} />
      {stats && <StatTiles tiles={reviewingTiles(stats)} />}
      <Tabs {...props} historyLabel="My reviewed cases" />
    </>
  );
}
