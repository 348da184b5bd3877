/** The cards of the queue's cases. */
import type { ReactNode } from 'react';
import { Text, View } from 'react-native';
import { heading } from '../kit/accessibility';
import { Button } from '../kit/phone/phoneControls';
import { Card, DetailsChip } from '../kit/phone/phoneLists';
import { Row, useUiStyles } from '../kit/phone/ui';
import { shareText } from '../platform/dialogs';
import {
  caseLabel,
  codedCaseSupportText,
  codingServerStatusText,
  dotted,
  placeLine,
  recodeDeadlineText,
} from './caseTexts';
import { CaseCardDetails, Labels, useQueueStyles } from './queueParts';
import type { QueueRow } from './queueRules';
import type { Queue } from './useQueue';
import type { QueueActions } from './useQueueActions';

export interface QueueParts {
  queue: Queue;
  actions: QueueActions;
}
type RowProps = QueueParts & { item: QueueRow };

function CaseCard({ item, children }: { item: QueueRow; children: ReactNode }) {
  const styles = useUiStyles();
  const sheet = useQueueStyles();
  return (
    <Card style={sheet.card} testID={`queue-case-${item.va_sid}`}>
      <View style={sheet.titleRow}>
        <View style={sheet.grow}>
          <Text {...heading(3)} style={styles.headline}>
            {item.deceased_name || caseLabel(item)}
          </Text>
          {item.deceased_name ? <Text style={styles.muted}>{caseLabel(item)}</Text> : null}
          <Text style={styles.muted}>{placeLine(item)}</Text>
        </View>
        {item.va_narration_language ? <Text style={sheet.badge}>{item.va_narration_language}</Text> : null}
      </View>
      <CaseCardDetails item={item} />
      {children}
    </Card>
  );
}

const ViewButton = ({ item, actions }: Omit<RowProps, 'queue'>) => (
  <Button
    size="sm"
    kind="secondary"
    label="View case"
    disabled={actions.locked}
    onPress={() => actions.view(item.va_sid)}
  />
);

interface TakeButtonProps extends Omit<RowProps, 'queue'> {
  label: string;
  take: (vaSid: string) => void;
  allowed?: boolean;
}

const TakeButton = ({ item, actions, label, take, allowed = true }: TakeButtonProps) => (
  <Button
    size="sm"
    label={label}
    disabled={!actions.canTake || !allowed}
    loading={actions.busy}
    onPress={() => take(item.va_sid)}
  />
);

export function CodedCaseCard({ item, queue, actions }: RowProps) {
  const styles = useUiStyles();
  const line = (text: string | null, name: string) =>
    text && (
      <Text style={styles.muted} testID={`${name}-${item.va_sid}`}>
        {text}
      </Text>
    );
  return (
    <CaseCard item={item}>
      <Labels kind="badge" texts={[item.va_code_status || [], item.recodeable ? 'Recodeable' : []].flat()} />
      {line(codingServerStatusText(item), 'coding-server-status')}
      {item.server_status === 'refused' && <DetailsChip code={item.server_code} />}
      {line(recodeDeadlineText(item), 'recode-deadline')}
      <Row>
        {!queue.cachedAt && <ViewButton item={item} actions={actions} />}
        {item.recodeable && <TakeButton item={item} actions={actions} label="Recode" take={actions.recodeCase} />}
        <Button
          size="sm"
          kind="secondary"
          label="Copy details"
          accessibilityLabel={`Copy details of ${caseLabel(item)}`}
          onPress={() => void shareText(codedCaseSupportText(item)).catch(() => {})}
        />
      </Row>
    </CaseCard>
  );
}

export const PickCard = ({ item, queue, actions }: RowProps) => (
  <CaseCard item={item}>
    <Row>
      <TakeButton
        item={item}
        actions={actions}
        label="Pick case"
        take={actions.allocatePicked}
        allowed={queue.codingStats?.has_pick_mode === true}
      />
    </Row>
  </CaseCard>
);

export const ReviewCard = ({ item, queue, actions }: RowProps) => (
  <CaseCard item={item}>
    <Row>
      {queue.showHistory ? (
        <ViewButton item={item} actions={actions} />
      ) : (
        <TakeButton item={item} actions={actions} label="Review case" take={actions.allocateReviewer} />
      )}
    </Row>
  </CaseCard>
);

function heldCaseLine({ heldCase, projects }: Queue): string {
  if (!heldCase) return '';
  const [project, site] = [heldCase.project_code || '-', heldCase.site_code || '-'];
  return dotted(
    heldCase.deceased_name,
    heldCase.instance_name,
    heldCase.is_org_project ? `Project: ${project}` : `Project / Site: ${project}/${site}`,
    projects?.project_options.find((option) => option.project_id === heldCase.project_code)?.project_name,
  );
}

export function ActiveCaseCard({ queue, actions }: QueueParts) {
  const styles = useUiStyles();
  const sheet = useQueueStyles();
  const about = heldCaseLine(queue);
  return (
    <Card style={[sheet.card, sheet.activeCard]}>
      <Text {...heading(2)} style={styles.headline}>
        {`You have an active ${queue.mode === 'coding' ? 'coding' : 'review'} case`}
      </Text>
      {about ? <Text style={styles.text}>{about}</Text> : null}
      <Text style={styles.muted}>Resume it, or release it, before you start another case.</Text>
      <Row>
        <Button size="sm" label="Resume case" disabled={actions.locked} onPress={actions.resume} />
        <Button size="sm" kind="danger" label="Release case" disabled={actions.locked} onPress={actions.askRelease} />
      </Row>
    </Card>
  );
}
