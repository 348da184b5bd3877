/** The interviewer's home: what waits to be sent, how much there is to do, and the next step. */

import type { ReactNode } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { Button, SectionLabel } from '../../kit/phone/phoneControls';
import { Card, ListRow, SeparatedRows } from '../../kit/phone/phoneLists';
import { LoadingOutline, OfflineNotice } from '../../kit/phone/stateViews';
import { clock } from '../../kit/shellContext';
import { controls, radius, spacing, useTheme } from '../../kit/theme/theme';
import { t } from '../../language/i18n';
import { parseTime } from '../../lib/dates';
import { foregroundBody, mutedCaption, mutedSubhead } from './interviewCards';
import type { InterviewItem } from './interviewList';

export interface HomeSummary {
  /** Interviews to resume, newest first. */
  inProgress: InterviewItem[];
  needVisit: number;
  drafts: number;
  /** One of the drafts was not taken by the server, or is no longer asked for. */
  hasHeld?: boolean;
}

export interface HomeViewProps {
  loaded: boolean;
  offline: boolean;
  summary: HomeSummary;
  /** Absent until they are counted. */
  unsent?: number | undefined;
  unsentFiles?: number | undefined;
  /** There is a place where an interview can start. */
  canStart: boolean;
  /** The project takes no new interviews there today. */
  startClosed: boolean;
  busy: boolean;
  onOpenSync?: (() => void) | undefined;
  onResume: (item: InterviewItem) => void;
  onStart: () => void;
  onSend: () => void;
  onViewTodo?: (() => void) | undefined;
  onViewDrafts?: (() => void) | undefined;
  children?: ReactNode;
}

export function HomeView(props: HomeViewProps) {
  const { loaded, offline, unsent, unsentFiles = 0, busy, onSend, children } = props;
  const theme = useTheme();
  if (!loaded) return <HomeSkeleton />;
  const waits = (unsent ?? 0) > 0 || unsentFiles > 0;
  const canSend = waits || unsent === undefined;
  return (
    <View style={sheet.column}>
      {offline && <OfflineNotice />}
      <Counts {...props} waits={waits} />
      {canSend && (
        <Button label={t('homeSendNow')} disabled={offline} loading={busy} onPress={onSend} testID="home-send-now" />
      )}
      {canSend && offline && (
        <Text style={mutedCaption(theme)} testID="home-send-offline">
          {t('offlineSendNow')}
        </Text>
      )}
      <NextStep {...props} secondary={canSend && !offline} />
      {children}
    </View>
  );
}

function Counts({
  summary,
  unsent,
  unsentFiles = 0,
  waits,
  onOpenSync,
  onViewTodo,
  onViewDrafts,
}: HomeViewProps & { waits: boolean }) {
  const named = (value: number | undefined, label: string, onPress: (() => void) | undefined) =>
    onPress && `${value ?? ''} ${label}. ${t('homeView')}`;
  const count = (value: number, label: string, onPress: (() => void) | undefined, notice?: string) =>
    value > 0 && (
      <ListRow
        key={label}
        label={label}
        secondary={notice}
        secondaryTone="destructive"
        value={String(value)}
        numeric
        accessibilityLabel={named(value, notice ? `${label}. ${notice}` : label, onPress)}
        onPress={onPress}
      />
    );
  const rows = [
    (waits || unsent === undefined) && (
      <ListRow
        key="unsent"
        label={t('homeUnsent')}
        secondary={unsentFiles > 0 ? t('homeUnsentFiles', { count: unsentFiles }) : undefined}
        value={unsent === undefined ? '–' : String(unsent)}
        numeric
        badge={waits}
        tone={waits ? 'attention' : undefined}
        accessibilityLabel={named(unsent, t('homeUnsent'), onOpenSync)}
        onPress={onOpenSync}
      />
    ),
    count(summary.needVisit, t('filterTodo'), onViewTodo),
    count(summary.drafts, t('filterDrafts'), onViewDrafts, summary.hasHeld ? t('syncNeedsAttention') : undefined),
  ];
  if (!rows.some(Boolean)) return null;
  return (
    <Card grouped chevronSlot testID="home-counts">
      <SeparatedRows>{rows}</SeparatedRows>
    </Card>
  );
}

function resumeLine({ title, updatedAt }: InterviewItem): string {
  const isTime = !Number.isNaN(parseTime(updatedAt));
  return isTime ? t('homeResumeLine', { name: title, time: clock(updatedAt ?? '') }) : title;
}

function NextStep({
  summary: { inProgress },
  canStart,
  startClosed,
  onResume,
  onStart,
  secondary,
}: HomeViewProps & {
  /** Sending comes first. */
  secondary: boolean;
}) {
  const theme = useTheme();
  const [latest] = inProgress;
  const kind = secondary ? 'secondary' : 'primary';
  return (
    <View style={sheet.section}>
      <SectionLabel>{t('homeNextStep')}</SectionLabel>
      <Card testID="home-next-step">
        {latest ? (
          <>
            <Text style={foregroundBody(theme)}>{resumeLine(latest)}</Text>
            {inProgress.length > 1 && (
              <Text style={mutedSubhead(theme)}>{t('homeDraftsMany', { count: inProgress.length })}</Text>
            )}
            <Button
              kind={kind}
              label={t('homeResumeDraft')}
              onPress={() => onResume(latest)}
              testID="home-next-primary"
            />
            {canStart && (
              <>
                <Text style={mutedSubhead(theme)}>{t('homeStartHint')}</Text>
                <Button kind="secondary" label={t('newInterview')} disabled={startClosed} onPress={onStart} />
              </>
            )}
          </>
        ) : (
          <>
            <Text style={foregroundBody(theme)}>{t('homeStartHint')}</Text>
            <Button
              kind={kind}
              label={t('homeStartInterview')}
              disabled={!canStart || startClosed}
              onPress={onStart}
              testID="home-next-primary"
            />
          </>
        )}
      </Card>
    </View>
  );
}

/** The home in outline, while its data is read. */
export function HomeSkeleton() {
  const { ui, textScale } = useTheme();
  const rowHeight = 48 * Math.max(1, textScale);
  const bar = (width: `${number}%`, height: number) => (
    <View style={{ width, height, borderRadius: radius.sm, backgroundColor: ui.border }} />
  );
  const rows = (
    <Card grouped>
      {['first', 'second', 'third'].map((row) => (
        <View key={row} style={[sheet.skeletonRow, { minHeight: rowHeight }]}>
          {bar('45%', 14)}
        </View>
      ))}
    </Card>
  );
  return (
    <LoadingOutline>
      <View aria-hidden style={sheet.column}>
        {rows}
        <View style={sheet.section}>
          {bar('25%', 12)}
          <Card>
            {bar('80%', 16)}
            {bar('100%', controls.minHeight)}
          </Card>
        </View>
        {rows}
      </View>
    </LoadingOutline>
  );
}

const sheet = StyleSheet.create({
  column: { gap: spacing.md },
  section: { gap: spacing.xs },
  skeletonRow: { justifyContent: 'center', paddingHorizontal: spacing.md },
});
