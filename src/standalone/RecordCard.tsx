/** One interview on the standalone home: whose it is, how far it is, and its next step. */
import { Text, View } from 'react-native';
import { Button } from '../kit/phone/phoneControls';
import { Card, DetailsChip, Notice } from '../kit/phone/phoneLists';
import { useUiStyles } from '../kit/phone/ui';
import { spacing, useTheme } from '../kit/theme/theme';
import { formatWhen } from '../language/dateText';
import { t } from '../language/i18n';
import { sexLabel } from '../language/sexLabel';
import { joined } from '../lib/joined';
import { heldText } from './adoption';
import { isOverAgeLimit } from './backupReminder';
import { STANDALONE_AGE_WARNING_DAYS } from './project';
import { recordStatus, type StandaloneRecord } from './records';

const DATE_LENGTH = 'yyyy-mm-dd'.length;
const whenText = (time: string) => formatWhen(time) || time.slice(0, DATE_LENGTH);

function actionKey(record: StandaloneRecord): string {
  if (!record.completed) return 'actionResume';
  return recordStatus(record) === 'coded' ? 'standaloneViewCoding' : 'standaloneCodeIt';
}

interface RecordCardProps {
  record: StandaloneRecord;
  now: number;
  onOpen: () => void;
  onSendAgain: () => void;
}

export function RecordCard({ record, now, onOpen, onSendAgain }: RecordCardProps) {
  const styles = useUiStyles();
  const { ui, typography } = useTheme();
  const { id, name, age_years, sex, completed, refused, completed_at, updated_at, started_at } = record;
  const isRefusal = completed && refused;
  const identity = [
    name || t(isRefusal ? 'refusalPanelTitle' : 'untitledInterview'),
    age_years === null ? '' : t('metaAgeYears', { value: age_years }),
    sexLabel(sex),
  ];
  return (
    <Card>
      <View style={{ gap: spacing.xxs }}>
        <Text style={styles.headline}>{joined(identity)}</Text>
        <Text selectable numberOfLines={1} style={[typography.caption, { color: ui.mutedForeground }]}>
          {id}
        </Text>
        <Text style={styles.muted}>
          {completed
            ? t('standaloneCompletedAt', { time: whenText(completed_at ?? updated_at) })
            : t('standaloneLastEdited', { time: whenText(updated_at) })}
        </Text>
      </View>
      {record.upload_issue && (
        <>
          <Notice tone="error">{heldText(record.refusal_code)}</Notice>
          <DetailsChip code={record.refusal_code} />
          <Button kind="secondary" label={t('standaloneRetry')} onPress={onSendAgain} />
        </>
      )}
      {isOverAgeLimit(started_at ?? updated_at, now) && (
        <Notice tone="warning">{t('standaloneAgeWarning', { days: STANDALONE_AGE_WARNING_DAYS })}</Notice>
      )}
      {!isRefusal && <Button label={t(actionKey(record))} onPress={onOpen} />}
    </Card>
  );
}
