/** One section of the interview on a page: its questions, the way through the sections, and the footer. */
import { memo, useDeferredValue, useMemo, useRef, useState } from 'react';
import type { UiMessages } from '../engine/messages';
import type { SessionSnapshot } from '../engine/session';
import type { AnswerValue, InstrumentDefinition, ValidationIssue } from '../engine/types';
import { formStyles as styles } from '../theme/styles';
import type { Assists } from './assists/useAssists';
import type { DraftStatusSource } from './draftStatus';
import { useElements } from './elements';
import { DraftStatusLine, FormFooter } from './footer';
import { choiceWordsIn } from './questionTexts';
import { fieldScrolling } from './scrolling';
import {
  NARROW_LAYOUT_WIDTH,
  RAIL_LAYOUT_MIN_WIDTH,
  SectionDrawer,
  SectionHeaderBar,
  SectionRail,
} from './sections/sectionNavigation';
import { SectionQuestions } from './sections/sectionQuestions';
import { moreSectionsToCome, type SectionItem, sectionItems, sectionStatuses, sectionTitle } from './sections/sections';
import type { WhoVaFormProps } from './types';
import type { Place } from './usePlace';
import { useWidth } from './useWidth';

/** Keeps the identity of a value while its content stays the same. */
function useUnchanged<Value>(value: Value): Value {
  const content = useMemo(() => JSON.stringify(value), [value]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the content stands for the value
  return useMemo(() => value, [content]);
}

interface PageTexts {
  instrument: InstrumentDefinition;
  snapshot: SessionSnapshot;
  draftIssues: ReadonlyMap<string, ValidationIssue>;
  locale: string;
  messages: UiMessages;
}

function useSectionItems({ instrument, snapshot, draftIssues, locale, messages }: PageTexts): SectionItem[] {
  // The answer shows first; how far the sections are may follow a moment later.
  const settled = useDeferredValue(snapshot);
  const statuses = useMemo(() => {
    const issues = [...settled.issues, ...draftIssues.values()];
    return sectionStatuses({
      instrument,
      sections: settled.visibleSections,
      data: settled.data,
      issues,
      locale,
      messages,
    });
  }, [instrument, settled, draftIssues, locale, messages]);
  const { visibleSections, currentSection } = snapshot;
  return useUnchanged(
    useMemo(
      () => sectionItems(instrument, visibleSections, currentSection.name, statuses, locale),
      [instrument, visibleSections, currentSection, statuses, locale],
    ),
  );
}

const FocusNotice = memo(function FocusNotice({ text }: { text: string }) {
  const { Text } = useElements();
  if (text === '') return null;
  return (
    <Text aria-live="polite" testID="focus-notice" style={styles.hint}>
      {text}
    </Text>
  );
});

type PageOptions = Pick<
  WhoVaFormProps,
  | 'compactFooter'
  | 'condensePrompts'
  | 'showEnglish'
  | 'showSourceGuidance'
  | 'showQuestionCodes'
  | 'platform'
  | 'portalThemeStyle'
  | 'safeInsets'
>;

interface FormPageProps extends PageTexts, PageOptions {
  draftId: string;
  draftStatus: DraftStatusSource;
  canSave: boolean;
  place: Place;
  assists: Assists;
  answerOf: (question: string) => (value?: AnswerValue) => void;
  onDraftIssue: (question: string, issue?: ValidationIssue) => void;
  drawerOpen: boolean;
  onTouch: () => void;
  onOpenDrawer: () => void;
  onCloseDrawer: () => void;
  onSelectSection: (name: string) => void;
  onBack: () => void;
  onNext: () => void;
  onPreview: () => void;
  onSave: () => void;
}

export function FormPage(props: FormPageProps) {
  const { View, Text, ScrollView } = useElements();
  const { instrument, snapshot, draftIssues, locale, messages, place, assists } = props;
  const { compactFooter: compact = false } = props;
  const { currentSection, currentSectionIndex, visibleSectionCount } = snapshot;
  const outer = useRef<unknown>(null);
  const toggle = useRef<unknown>(null);
  const [width, setWidth] = useWidth(outer);
  const wide = width === 0 || (width !== undefined && width >= RAIL_LAYOUT_MIN_WIDTH);
  const narrow = !wide && width !== undefined && width < NARROW_LAYOUT_WIDTH;
  const [keepOuter] = useState(() => (node: unknown) => {
    outer.current = node;
    place.outer(node);
  });

  const choiceWords = useMemo(() => choiceWordsIn(instrument, locale), [instrument, locale]);

  const sections = {
    items: useSectionItems(props),
    messages,
    moreToCome: moreSectionsToCome(instrument, visibleSectionCount),
    onSelect: props.onSelectSection,
  };
  const footer = (
    <FormFooter
      canGoBack={snapshot.canGoBack}
      canGoForward={snapshot.canGoForward}
      canSave={props.canSave}
      compact={compact}
      draftStatus={props.draftStatus}
      messages={messages}
      narrow={narrow}
      onBack={props.onBack}
      onNext={props.onNext}
      onPreview={props.onPreview}
      onSave={props.onSave}
    />
  );
  const page = (
    <>
      <Text
        ref={place.heading}
        role="heading"
        aria-level={2}
        tabIndex={-1}
        testID="section-heading"
        style={styles.sectionTitle}
      >
        {sectionTitle(currentSection, locale)}
      </Text>
      <FocusNotice text={place.notice} />
      <View style={[styles.sectionCard, compact && styles.sectionCardPhone]}>
        <SectionQuestions
          section={currentSection.name}
          wanted={place.wanted}
          questions={snapshot.questions}
          issues={snapshot.issues}
          draftIssues={draftIssues}
          assists={assists.assists}
          highlighted={place.highlighted}
          wide={wide}
          answerOf={props.answerOf}
          data={snapshot.data}
          choiceWords={choiceWords}
          choiceColumns={wide ? 4 : narrow ? 2 : 3}
          condensePrompts={props.condensePrompts ?? false}
          showSourceGuidance={props.showSourceGuidance ?? false}
          showEnglish={props.showEnglish ?? false}
          showQuestionCodes={props.showQuestionCodes ?? true}
          errorStyle={compact ? undefined : styles.questionError}
          locale={locale}
          messages={messages}
          platform={props.platform}
          onDraftIssue={props.onDraftIssue}
          onAssist={assists.onAssist}
          registerNode={place.registerNode}
        />
      </View>
      {!compact && footer}
      {!compact && <DraftStatusLine draftId={props.draftId} draftStatus={props.draftStatus} messages={messages} />}
    </>
  );

  return (
    <View
      ref={keepOuter}
      onLayout={({ nativeEvent }) => setWidth(nativeEvent.layout.width)}
      onTouchStart={props.onTouch}
      style={[styles.root, styles.shell]}
    >
      {width !== undefined && (
        <>
          <ScrollView
            ref={place.scrollView}
            {...fieldScrolling}
            onContentSizeChange={place.onContentSizeChange}
            style={styles.page}
          >
            <View style={styles.content}>
              {/*
                The same tree in both layouts: a card that mounted anew would drop what is being recorded in it. Without
                the rail it is a row, too: in a column, a change in one card has the browser lay out all others again.
              */}
              <View style={styles.layoutRow}>
                {wide && <SectionRail {...sections} />}
                <View style={styles.mainColumn}>
                  {wide ? (
                    <Text style={styles.progress}>
                      {messages.sectionProgress(currentSectionIndex + 1, visibleSectionCount)}
                    </Text>
                  ) : (
                    <SectionHeaderBar
                      {...sections}
                      compact={compact}
                      current={currentSectionIndex + 1}
                      total={visibleSectionCount}
                      open={props.drawerOpen}
                      onOpen={props.onOpenDrawer}
                      toggleRef={toggle}
                    />
                  )}
                  {page}
                </View>
              </View>
            </View>
          </ScrollView>
          <SectionDrawer
            {...sections}
            open={props.drawerOpen && !wide}
            onClose={props.onCloseDrawer}
            portalThemeStyle={props.portalThemeStyle}
            safeInsets={props.safeInsets}
            toggleRef={toggle}
          />
          {compact && footer}
        </>
      )}
    </View>
  );
}
