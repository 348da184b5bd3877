/** The interviewer's list of interviews, with its search and filters. */
import { type ReactNode, useCallback, useMemo, useState } from 'react';
import { FlatList, RefreshControl, StyleSheet, Text, View } from 'react-native';
import { Button, TextField } from '../../kit/phone/phoneControls';
import { OfflineNotice, SkeletonCards, StateView } from '../../kit/phone/stateViews';
import { spacing, useTheme } from '../../kit/theme/theme';
import { t } from '../../language/i18n';
import { keyboardDismissMode } from '../../platform/input';
import { FilterChips, foregroundBody, InterviewCard, mutedCaption, mutedSubhead } from './interviewCards';
import {
  filterInterviews,
  type InterviewAction,
  type InterviewItem,
  interviewCounts,
  parseInterviewFilter,
} from './interviewList';

export interface InterviewsViewProps {
  loaded: boolean;
  offline: boolean;
  items: readonly InterviewItem[];
  initialFilter?: string | string[] | undefined;
  canRegister: boolean;
  refreshing: boolean;
  busy: boolean;
  canRefresh: boolean;
  hasMore: boolean;
  loadingMore: boolean;
  loadFailed: boolean;
  loadFailedText?: string | undefined;
  onAction: (action: InterviewAction) => void;
  onRetryDemo: (item: InterviewItem) => void;
  onDeleteDraft?: ((item: InterviewItem) => void) | undefined;
  onRegister: () => void;
  onRefresh: () => void;
  onLoadMore: () => void;
  header?: ReactNode;
  footer?: ReactNode;
}

type Entry = InterviewItem | { key: 'empty' | 'footer' };

export function InterviewsView(props: InterviewsViewProps) {
  const { loaded, offline, items, busy, canRefresh, refreshing, onRefresh, onAction, onRetryDemo, onDeleteDraft } =
    props;
  const theme = useTheme();
  const asked = parseInterviewFilter(props.initialFilter);
  const [{ from, filter }, setChoice] = useState({ from: asked, filter: asked });
  if (from !== asked) setChoice({ from: asked, filter: asked });
  const setFilter = useCallback((chosen: typeof filter) => setChoice({ from: asked, filter: chosen }), [asked]);
  const [search, setSearch] = useState('');

  const counts = useMemo(() => interviewCounts(items), [items]);
  const visible = useMemo(() => filterInterviews(items, filter, search), [items, filter, search]);
  const entries = useMemo<Entry[]>(() => {
    const shown = loaded ? visible : [];
    return [...shown, ...(shown.length === 0 ? [{ key: 'empty' } as const] : []), { key: 'footer' }];
  }, [loaded, visible]);
  const mayRefresh = !busy && canRefresh && !offline;
  const refresh = () => {
    if (mayRefresh) onRefresh();
  };

  const drawEntry = (entry: Entry) => {
    if ('kind' in entry) {
      return <InterviewCard item={entry} onAction={onAction} onRetryDemo={onRetryDemo} onDelete={onDeleteDraft} />;
    }
    if (entry.key === 'footer') return <ListFooter {...props} />;
    if (!loaded) return <SkeletonCards count={3} />;
    if (items.length === 0) return <NoInterviews {...props} mayRefresh={mayRefresh} />;
    return <Text style={[foregroundBody(theme), { color: theme.ui.mutedForeground }]}>{t('noMatches')}</Text>;
  };

  return (
    <FlatList
      testID="interviews-list"
      data={entries}
      keyExtractor={({ key }) => key}
      renderItem={({ item }) => <View style={sheet.entry}>{drawEntry(item)}</View>}
      keyboardDismissMode={keyboardDismissMode}
      keyboardShouldPersistTaps="handled"
      style={sheet.list}
      contentContainerStyle={sheet.content}
      initialNumToRender={FIRST_CARDS}
      maxToRenderPerBatch={CARDS_AT_ONCE}
      windowSize={SCREENS_AROUND}
      refreshControl={<RefreshControl refreshing={refreshing} enabled={mayRefresh} onRefresh={refresh} />}
      {...(mayRefresh && {
        accessibilityActions: [{ name: 'refresh', label: t('refresh') }],
        onAccessibilityAction: onRefresh,
      })}
      ListHeaderComponent={
        <View style={sheet.header} testID="interviews-header">
          {props.header}
          {offline && <OfflineNotice />}
          <TextField
            accessibilityLabel={t('searchInterviewsLabel')}
            placeholder={t('searchInterviews')}
            autoCorrect={false}
            value={search}
            onChangeText={setSearch}
          />
          <FilterChips value={filter} counts={counts} onChange={setFilter} />
        </View>
      }
    />
  );
}

function NoInterviews({
  offline,
  canRegister,
  mayRefresh,
  onRefresh,
  onRegister,
}: InterviewsViewProps & { mayRefresh: boolean }) {
  const register = canRegister ? [{ label: t('registerDeath'), onPress: onRegister }] : [];
  const refresh = { label: t('refresh'), onPress: onRefresh };
  const hint = offline ? 'stateEmptyHintRefresh' : canRegister ? 'stateEmptyHint' : 'stateEmptyHintNoRegister';
  const links = offline
    ? [...register, { ...refresh, disabled: true }]
    : [...(mayRefresh ? [refresh] : []), ...register];
  return <StateView title={t('stateEmptyTitle')} hint={t(hint)} links={links} />;
}

function ListFooter({
  offline,
  hasMore,
  loadingMore,
  loadFailed,
  loadFailedText,
  onLoadMore,
  footer,
}: InterviewsViewProps) {
  const theme = useTheme();
  return (
    <View style={sheet.header}>
      {loadFailed && (
        <Text style={mutedSubhead(theme)}>
          {loadFailedText ?? t(offline ? 'revisionsNeedConnection' : 'revisionRetry')}
        </Text>
      )}
      {hasMore && <Button kind="secondary" label={t('loadMore')} loading={loadingMore} onPress={onLoadMore} />}
      {offline && <Text style={mutedCaption(theme)}>{t('refreshNeedsConnection')}</Text>}
      {footer}
    </View>
  );
}

// A phone's screen shows four or five cards. Few are rendered at a time, so that scrolling never waits for long.
const FIRST_CARDS = 6;
const CARDS_AT_ONCE = 4;
const SCREENS_AROUND = 7;

const sheet = StyleSheet.create({
  /** Down to the edge of the screen, so that cards do not end in the air. */
  list: { marginBottom: -spacing.sm },
  content: { paddingBottom: spacing.sm },
  header: { gap: spacing.xs },
  entry: { paddingTop: spacing.xs },
});
