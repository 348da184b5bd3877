/** The frame of an open case: its summary, the way through its categories, and the notes. */
import { type ReactNode, useEffect, useRef } from 'react';
import { type HostInstance, ScrollView, type ScrollViewInstance, StyleSheet, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import type { WorkspaceCategory, WorkspaceIdentity, WorkspaceRecord } from '../../coding/contracts/workspace';
import { useUi } from '../../kit/desk/formKit';
import { Button, ErrorText } from '../../kit/phone/phoneControls';
import { SkeletonCards } from '../../kit/phone/stateViews';
import { Screen } from '../../kit/phone/ui';
import { ScrollContext, useScrollIntoView } from '../../kit/scrollIntoView';
import { spacing, useTheme } from '../../kit/theme/theme';
import { keyboardDismissMode } from '../../platform/input';
import { NOTES_AREA, useKeptState } from '../keptEntries';
import { CategoryTitle } from '../panels/CategoryPanel';
import { NotesCloseContext } from '../panels/PrivateNotePanel';
import { CaseSummary } from './CaseSummary';
import { PhoneSectionRail } from './PhoneSectionRail';
import { type SectionListProps, SectionRows } from './SectionRows';
import { useScrollMemory } from './useScrollMemory';

/**
 * Fixed: the style below neither grows nor shrinks the sidebar, so the screen beside it takes the
 * rest of the width.
 */
const SIDEBAR_WIDTH = 300;

interface WorkspaceLayoutProps {
  identity: WorkspaceIdentity;
  workspace: WorkspaceRecord;
  categories: readonly WorkspaceCategory[];
  selectedCode: string;
  categoryLoading: boolean;
  onSelectCategory: (code: string) => void;
  headerAction?: ReactNode;
  notes?: ReactNode;
  /** Whether they are open before the user has opened or closed them. */
  notesOpen?: boolean | undefined;
  /** Why the user may not go on to the next category yet. */
  nextBlockedReason?: string | undefined;
  /** Of the main column, when it is not the usual one. */
  maxWidth?: number | undefined;
  children?: ReactNode;
}

/**
 * Passes one list of categories to whichever navigation fits: the sidebar, or on a phone the
 * sliding panel, and also to the step buttons. The panel comes after the screen so that it is
 * drawn on top of it. The loading placeholder doesn't replace the children; what they show
 * meanwhile is up to the caller.
 */
export function WorkspaceLayout(props: WorkspaceLayoutProps) {
  const { workspace, categories, selectedCode, categoryLoading, notes, notesOpen, nextBlockedReason, children } = props;
  const { phone } = useUi();
  // One ref with three users: the screen attaches it to its scroll view, useScrollMemory moves
  // that view when the category changes, and the context lets deeper components bring themselves
  // into view.
  const scrollRef = useRef<ScrollViewInstance>(null);
  const scrollEvents = useScrollMemory(scrollRef, props.identity, selectedCode);
  const list = { categories, selectedCode, onSelect: props.onSelectCategory };
  // Undefined when the code matches no category. The placeholder then gets an empty title, and
  // CategorySteps disables both buttons.
  const selected = categories.find(({ code }) => code === selectedCode);
  const { deceased_name, instance_name } = workspace.case;

  // The sidebar stands beside the screen, not inside it: turning the phone must not remount what is being typed.
  return (
    <ScrollContext value={scrollRef}>
      <View style={sheet.frame}>
        {!phone && <Sidebar {...list} />}
        <Screen
          title={deceased_name ? `${deceased_name} · ${instance_name}` : instance_name}
          headerAction={props.headerAction}
          maxWidth={props.maxWidth}
          scrollRef={scrollRef}
          scrollEvents={scrollEvents}
        >
          <CaseSummary workspace={workspace} />
          {categoryLoading && (
            <View style={sheet.loading}>
              <CategoryTitle label={selected?.label ?? ''} iconName={selected?.icon_name} />
              <SkeletonCards count={4} />
            </View>
          )}
          {children}
          {categories.length > 1 && <CategorySteps {...list} blockedReason={nextBlockedReason} />}
          {notes ? <NotesArea startsOpen={notesOpen}>{notes}</NotesArea> : null}
        </Screen>
        {phone && <PhoneSectionRail {...list} />}
      </View>
    </ScrollContext>
  );
}

/**
 * The sidebar stands at the left edge of the window, outside the screen, so it has to keep clear
 * of a notch there by itself. The padding is on the content, which lets the background still reach
 * the edge.
 */
function Sidebar(list: SectionListProps) {
  const { ui } = useTheme();
  const { left } = useSafeAreaInsets();
  return (
    <ScrollView
      role="navigation"
      aria-label="Case categories"
      keyboardDismissMode={keyboardDismissMode}
      keyboardShouldPersistTaps="handled"
      contentContainerStyle={{ paddingLeft: left }}
      style={[sheet.sidebar, { backgroundColor: ui.card, borderRightColor: ui.border }]}
    >
      <SectionRows {...list} />
    </ScrollView>
  );
}

/**
 * Steps through the categories in the order of the list and stops at both ends instead of going
 * round. A blocked reason holds back only "Next"; going back stays possible.
 */
function CategorySteps(props: SectionListProps & { blockedReason: string | undefined }) {
  const { categories, selectedCode, onSelect, blockedReason } = props;
  const at = categories.findIndex(({ code }) => code === selectedCode);
  // Beyond either end the index gives undefined, which disables that button: with three categories
  // and the first selected, previous is undefined and next is the second. The test for -1 is
  // needed because at + 1 would then be 0 and offer the first category as the next.
  const [previous, next] = at < 0 ? [] : [categories[at - 1], categories[at + 1]];
  // On the last category there is no next one, so the reason is dropped and no error stands under
  // a button that is disabled anyway.
  const reason = next && blockedReason;
  return (
    <>
      <View style={sheet.steps}>
        <Button
          label="Previous"
          kind="secondary"
          disabled={!previous}
          onPress={() => previous && onSelect(previous.code)}
        />
        <Button label="Next" disabled={!next || Boolean(reason)} onPress={() => next && onSelect(next.code)} />
      </View>
      <ErrorText text={reason} />
    </>
  );
}

/**
 * A button and the notes it shows or hides. The same setter is given to the children through
 * NotesCloseContext, so that the notes can close their own area.
 */
function NotesArea({ startsOpen = false, children }: { startsOpen?: boolean | undefined; children: ReactNode }) {
  // It comes back open, so that a note that isn't saved is not forgotten there.
  const { value: expanded, change } = useKeptState(NOTES_AREA, startsOpen);
  // The kept state is changed by a function of the old value; here the old value doesn't matter.
  const setExpanded = (shown: boolean) => change(() => shown);
  const area = useRef<HostInstance>(null);
  // Starts with the first value, so that an area already open on arrival doesn't pull the screen
  // down to the notes. Only a change from closed to open while mounted does.
  const wasExpanded = useRef(expanded);
  const scrollIntoView = useScrollIntoView();
  // The area opens below the end of the screen, which has to grow first.
  useEffect(() => {
    // Both values must be compared before the ref is overwritten on the next line. Were the ref
    // not updated each time, a second opening would not be told from the first.
    const opened = expanded && !wasExpanded.current;
    wasExpanded.current = expanded;
    if (!opened) return;
    // Waits for the next frame, by which the shown area can have its height. Closing or leaving
    // before then cancels the request, so nothing scrolls to an area that is hidden or gone.
    const frame = requestAnimationFrame(() => scrollIntoView(area.current));
    return () => cancelAnimationFrame(frame);
  }, [expanded, scrollIntoView]);
  return (
    <>
      <Button
        label={expanded ? 'Hide Notes' : 'Notes'}
        kind="secondary"
        expanded={expanded}
        onPress={() => setExpanded(!expanded)}
      />
      {/* Hidden, not unmounted: closing keeps what was typed. */}
      <View ref={area} collapsable={false} style={!expanded && sheet.hidden}>
        <NotesCloseContext value={() => setExpanded(false)}>{children}</NotesCloseContext>
      </View>
    </>
  );
}

/**
 * The minimum height of the loading block keeps the step buttons and the notes from jumping up
 * under the finger while a category has no content yet.
 */
const sheet = StyleSheet.create({
  frame: { flex: 1, flexDirection: 'row' },
  sidebar: { width: SIDEBAR_WIDTH, flexGrow: 0, flexShrink: 0, borderRightWidth: StyleSheet.hairlineWidth },
  loading: { minHeight: 480, gap: spacing.sm },
  steps: { flexDirection: 'row', justifyContent: 'space-between', gap: spacing.sm, paddingTop: spacing.xxs },
  hidden: { display: 'none' },
});
