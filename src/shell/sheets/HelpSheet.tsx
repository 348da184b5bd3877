/*
 * Shows help for the screen the user is on, followed by a searchable list of questions. The
 * current route picks the help screen, and that together with the sync state and account type
 * picks the texts. HelpSheet owns the search text and the open question and hands them to
 * Questions, which draws the entries and gives an opened answer its GoButton. Shortcuts that would
 * leave an open interview are withheld, both here and in GoButton.
 */
import { usePathname, useRouter } from 'expo-router';
import { useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { useAccount } from '../../app-state/useAccount';
import { heading } from '../../kit/accessibility';
import { BulletItem } from '../../kit/choices';
import { BottomSheet, SheetRow } from '../../kit/phone/BottomSheet';
import { Button, TextField } from '../../kit/phone/phoneControls';
import { useUiStyles } from '../../kit/phone/ui';
import { useShell } from '../../kit/shellContext';
import { spacing, useTheme } from '../../kit/theme/theme';
import { useToast } from '../../kit/toasts';
import { t } from '../../language/i18n';
import { openAddress } from '../../platform/dialogs';
import { isUnlocked } from '../../store/db/interviewerDb';
import { canTryDorisDemo, interviewsParams, routeOf } from '../navigation';
import {
  type FaqEntry,
  faqEntries,
  type HelpScreen,
  type HelpTarget,
  helpContent,
  helpGuideUrl,
  helpScreenFor,
} from './help';

/**
 * Serves both as the destination of the demo button and as the test that hides it once the user is
 * there.
 */
const DEMO_ROUTE = '/doris-demo';
/** Leaving these by a shortcut would take the user out of an open interview. */
const isInterview = (screen: HelpScreen) => screen === 'form' || screen === 'revision';

export function HelpSheet() {
  const { sheet, closeSheet, userId, server, sync } = useShell();
  const { show } = useToast();
  const router = useRouter();
  const route = routeOf(usePathname());
  const styles = useUiStyles();
  // Kept here, so that both are still there when the sheet is opened again.
  const [query, setQuery] = useState('');
  // Holds one entry id, so opening a question closes the one opened before.
  const [open, setOpen] = useState<string>();
  const screen = helpScreenFor(route);
  // An account that is not available counts as not standalone.
  const standalone = useAccount(userId)?.standalone === true;
  // `unsent` stays undefined while there is no work summary, which keeps "not known" distinct from
  // zero.
  const help = helpContent(screen, { offline: sync.offline, unsent: sync.work?.unsent, standalone });

  // Building the address sits inside the try along with opening it, so a failure of either ends in
  // the toast. The caller discards the promise, so an error left uncaught here would become an
  // unhandled rejection.
  async function openGuide(origin: string): Promise<void> {
    try {
      await openAddress(helpGuideUrl(origin, help.slug));
    } catch {
      show({ kind: 'error', text: t('helpGuideFailed') });
    }
  }
  return (
    <BottomSheet visible={sheet === 'help'} title={t('formHelp')} onClose={closeSheet}>
      <View style={sheetStyles.body}>
        <Text style={styles.muted}>{t('helpWhatFor')}</Text>
        <Text style={styles.text}>{help.what}</Text>
        <Text style={styles.muted}>{t('helpWhatToDo')}</Text>
        {[...help.state, ...help.todo].map((line) => (
          <BulletItem key={line}>{line}</BulletItem>
        ))}
        {server && <Button label={t('helpOpenGuide')} onPress={() => void openGuide(server)} />}
        {canTryDorisDemo() && !isInterview(screen) && route !== DEMO_ROUTE && (
          <Button
            kind="secondary"
            label={t('helpTryDoris')}
            onPress={() => {
              // The sheet's visibility lives in the shell, not in the route, so pushing a page
              // does not by itself close it.
              closeSheet();
              router.push(DEMO_ROUTE);
            }}
          />
        )}
        <Questions {...{ screen, standalone, query, setQuery, open, setOpen }} />
      </View>
    </BottomSheet>
  );
}

/**
 * Search text and open question come with their setters because the parent keeps them; this
 * component holds no state of its own.
 */
interface QuestionsProps {
  screen: HelpScreen;
  standalone: boolean;
  query: string;
  setQuery: (query: string) => void;
  /** The question whose answer is shown. */
  open: string | undefined;
  setOpen: (id: string | undefined) => void;
}

/**
 * Filters the entries by the query and draws them as a list where tapping a question toggles its
 * answer. With 'a' open, tapping 'a' sets undefined and tapping 'b' sets 'b'.
 */
function Questions({ screen, standalone, query, setQuery, open, setOpen }: QuestionsProps) {
  const { ui } = useTheme();
  const styles = useUiStyles();
  // A query of spaces alone does not count as a search. During a real one, all matching answers
  // are shown; taps still change `open`, but the effect is seen only after the search is cleared.
  const searching = query.trim() !== '';
  const entries = faqEntries(query, standalone);
  return (
    <>
      <Text {...heading(3)} style={styles.headline}>
        {t('faqTitle')}
      </Text>
      <TextField
        onCard
        value={query}
        onChangeText={setQuery}
        placeholder={t('faqSearch')}
        accessibilityLabel={t('faqSearch')}
      />
      {entries.length === 0 && <Text style={styles.muted}>{t('faqNone')}</Text>}
      <View>
        {entries.map((entry, index) => (
          <View key={entry.id} style={index > 0 && [sheetStyles.next, { borderTopColor: ui.border }]}>
            <SheetRow label={entry.question} onPress={() => setOpen(open === entry.id ? undefined : entry.id)} />
            {(searching || open === entry.id) && (
              <View style={sheetStyles.answer}>
                <Text style={styles.text}>{entry.answer}</Text>
                <GoButton entry={entry} screen={screen} />
              </View>
            )}
          </View>
        ))}
      </View>
    </>
  );
}

/** Leads to the place that an answer speaks of. */
function GoButton({ entry: { target, goLabel }, screen }: { entry: FaqEntry; screen: HelpScreen }) {
  const router = useRouter();
  const { userId, openSheet, closeSheet } = useShell();
  // A shortcut needs a destination, a label and a user whose store is unlocked. The hooks stand
  // above this return because React requires them to run in the same order on every render.
  if (!target || !goLabel || !userId || !isUnlocked(userId)) return null;
  // The account and sync targets are sheets laid over the current screen, so they remain available
  // during an interview; other targets navigate away.
  const leavesScreen = target !== 'account' && target !== 'sync';
  // A link to the screen already showing would lead nowhere, so it is hidden as well.
  if (leavesScreen && (isInterview(screen) || target === screen)) return null;

  function go(to: HelpTarget): void {
    if (to === 'account' || to === 'sync') {
      openSheet(to);
      return;
    }
    // Navigation does not replace the sheet as openSheet does above, so it has to be closed
    // explicitly.
    closeSheet();
    // Settings are pushed, so going back returns to the screen where help was opened. The
    // remaining targets are views of the worklist: dismissTo goes back to one already in the stack
    // instead of piling up another, and interviewsParams selects the view.
    if (to === 'settings') router.push({ pathname: '/settings', params: { userId } });
    else router.dismissTo({ pathname: '/worklist', params: { userId, ...interviewsParams(to) } });
  }
  return <Button kind="secondary" label={goLabel} onPress={() => go(target)} />;
}

/**
 * Aligning the answer to the start keeps its button at its natural width instead of stretching it
 * across the sheet.
 */
const sheetStyles = StyleSheet.create({
  body: { gap: spacing.xs },
  next: { borderTopWidth: StyleSheet.hairlineWidth },
  answer: { gap: spacing.xs, paddingBottom: spacing.sm, alignItems: 'flex-start' },
});
