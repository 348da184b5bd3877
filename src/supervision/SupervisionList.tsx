import { memo, type RefObject, useEffect, useState } from 'react';
import { ScrollView, StyleSheet, Text, View } from 'react-native';
import { Button, ErrorText } from '../kit/phone/phoneControls';
import { Card, Notice } from '../kit/phone/phoneLists';
import { SkeletonCards } from '../kit/phone/stateViews';
import { Row, stateLabel, useUiStyles } from '../kit/phone/ui';
import { spacing, useTheme } from '../kit/theme/theme';
import { useBackWithin } from '../kit/useBackWithin';
import { t, uiTextsKey } from '../language/i18n';
import { useStableCallback } from '../lib/useStableCallback';
import { CaseSummary } from './CaseSummary';
import { SupervisionActions } from './SupervisionActions';
import { SupervisionCaseDetail } from './SupervisionCaseDetail';
import { SUPERVISION_STATES, type Tile } from './supervisionApi';
import type { CaseProps, SupervisionHost } from './supervisionHost';
import { type SupervisionCases, useSupervisionCases } from './useSupervisionCases';

const TILES: readonly [Tile, string][] = [
  ['needs_decision', 'supervisionTileDecision'],
  ['overdue', 'supervisionTileOverdue'],
  ['stuck', 'supervisionTileStuck'],
  ['total', 'supervisionTileTotal'],
];

interface SupervisionListProps {
  host: SupervisionHost;
  /** For a host with a back key of its own: while a detail is open, it holds the function that closes it. */
  closeDetail?: RefObject<(() => void) | undefined>;
  /** A detail and the message of an action begin at the top, however far down the case stood. */
  scrollToTop?: () => void;
}

const sum = (counts: Record<string, number>) => Object.values(counts).reduce((total, count) => total + count, 0);

export function SupervisionList({ host, closeDetail, scrollToTop }: SupervisionListProps) {
  const styles = useUiStyles();
  const cases = useSupervisionCases(host);
  const { rows, selection, loading, error } = cases;
  const [notice, setNotice] = useState('');
  const [openId, setOpenId] = useState<string>();

  const show = useStableCallback((deathId?: string) => {
    setOpenId(deathId);
    scrollToTop?.();
  });
  const refresh = useStableCallback(cases.refresh);
  const onDone = useStableCallback((message: string, deathId?: string) => {
    // On a slow network another case may be open by now.
    if (!openId || openId === deathId) show();
    setNotice(message);
    refresh();
  });
  useEffect(() => {
    if (!closeDetail || !openId) return;
    closeDetail.current = () => show();
    return () => {
      closeDetail.current = undefined;
    };
  }, [closeDetail, openId, show]);

  // At the bottom of the stack the back key starts no navigation that the host could stop.
  useBackWithin(closeDetail && openId ? () => show() : undefined);

  if (openId) {
    const onBack = closeDetail ? undefined : () => show();
    return (
      <SupervisionCaseDetail
        {...{ host, onBack }}
        deathId={openId}
        onDone={(message) => onDone(message, openId)}
        onChanged={refresh}
      />
    );
  }
  const isFiltered = selection.state !== '' || selection.visitNotesOnly;
  // Cases that a filter leaves out may still wait.
  const isDone = selection.tile === 'needs_decision' && !isFiltered;
  const emptyKey = isDone ? 'supervisionNoDecision' : 'supervisionNoCasesHere';
  return (
    <View style={sheet.column}>
      <Row>
        {TILES.map(([tile, label]) => (
          <Toggle
            key={tile}
            label={`${t(label)} (${cases.tiles[tile] ?? 0})`}
            on={tile === selection.tile}
            onPress={() => {
              setNotice('');
              cases.select({ tile });
            }}
          />
        ))}
      </Row>
      <StateFilter cases={cases} />
      {notice !== '' && (
        <View accessibilityRole="alert">
          <Notice testID="supervision-notice">{notice}</Notice>
        </View>
      )}
      {!cases.hasMore && <ErrorText text={error} />}
      {error !== undefined && !cases.isCurrent && (
        <Row>
          <Button size="sm" kind="secondary" label={t('refresh')} onPress={refresh} />
        </Row>
      )}
      {rows.length === 0 && loading && <SkeletonCards />}
      {/* A server may count by state only what the tile holds. */}
      {rows.length === 0 && cases.isCurrent && (
        <Text style={styles.muted}>
          {t(sum(cases.counts) === 0 && !cases.tiles.total ? 'supervisionNoScope' : emptyKey)}
        </Text>
      )}
      <View aria-busy={loading} style={[sheet.column, !cases.isCurrent && sheet.outdated]}>
        {rows.map((row) => (
          <CaseCard
            key={row.death_id}
            {...{ host, row, onDone }}
            onOpen={show}
            onChanged={refresh}
            texts={uiTextsKey()}
          />
        ))}
      </View>
      {cases.hasMore && (
        <>
          <ErrorText text={error} />
          <Button
            size="sm"
            kind="secondary"
            label={t('loadMore')}
            loading={loading}
            onPress={() => void cases.loadMore()}
          />
        </>
      )}
    </View>
  );
}

const Toggle = ({ label, on, onPress }: { label: string; on: boolean; onPress: () => void }) => (
  <Button size="sm" kind={on ? 'primary' : 'secondary'} {...{ label, onPress }} pressed={on} />
);

function StateFilter({ cases: { counts, selection, select } }: { cases: SupervisionCases }) {
  const styles = useUiStyles();
  const label = t('supervisionStateFilter');
  const { narrow } = useTheme();
  const { state: chosen, visitNotesOnly } = selection;
  const buttons = (
    <>
      <Toggle
        label={`${t('supervisionAnyState')} (${sum(counts)})`}
        on={!chosen}
        onPress={() => select({ state: '' })}
      />
      {SUPERVISION_STATES.filter((state) => counts[state]).map((state) => (
        <Toggle
          key={state}
          label={`${stateLabel(state)} (${counts[state]})`}
          on={state === chosen}
          onPress={() => select({ state })}
        />
      ))}
      <Toggle
        label={t('supervisionVisitNotes')}
        on={visitNotesOnly}
        onPress={() => select({ visitNotesOnly: !visitNotesOnly })}
      />
    </>
  );
  return (
    <View style={{ gap: spacing.xxs }}>
      <Text style={styles.muted}>{label}</Text>
      {/* A mouse can't swipe: where there is room, the buttons wrap. */}
      {narrow ? (
        <ScrollView
          horizontal
          keyboardShouldPersistTaps="handled"
          role="group"
          accessibilityLabel={label}
          contentContainerStyle={sheet.filters}
        >
          {buttons}
        </ScrollView>
      ) : (
        <View role="group" accessibilityLabel={label} style={styles.row}>
          {buttons}
        </View>
      )}
    </View>
  );
}

interface CaseCardProps extends CaseProps {
  onDone: (message: string, deathId?: string) => void;
  onOpen: (deathId: string) => void;
  onChanged: () => void;
  /** Only makes the memoised card render again in another language. */
  texts: string;
}

const CaseCard = memo(({ host, row, onDone, onOpen, onChanged }: CaseCardProps) => (
  <Card testID={`supervision-case-${row.unique_id}`}>
    <CaseSummary row={row} />
    <SupervisionActions {...{ host, row }} onDone={(message) => onDone(message, row.death_id)} />
    <Row>
      <Button size="sm" kind="secondary" label={t('viewDetails')} onPress={() => onOpen(row.death_id)} />
      {host.identifierAction?.(row, onChanged)}
    </Row>
  </Card>
));

const sheet = StyleSheet.create({
  column: { gap: spacing.sm },
  filters: { gap: spacing.xs, paddingBottom: spacing.xxs },
  outdated: { opacity: 0.5 },
});
