/** The question cards of one section. A long section mounts in batches, so that the page answers taps meanwhile. */
import { memo, startTransition, useEffect, useRef, useState } from 'react';
import type { AnswerValue, QuestionRecord, ValidationIssue } from '../../engine/types';
import { answerWidthBesidePrompt, formStyles as styles } from '../../theme/styles';
import type { Assists } from '../assists/useAssists';
import { useElements } from '../elements';
import { onNextFrame } from '../handlers';
import { QuestionRow, type QuestionRowProps } from '../questionRow';
import { useWidth } from '../useWidth';

/** Enough to fill a screen. */
const FIRST_ROWS = 6;
const BATCH_ROWS = 6;
/** Stands in for a card that is still to come, so that the page doesn't seem to end early. */
const ESTIMATED_ROW_HEIGHT = 160;

/** The issues to show under a question: its unfinished entry says more than that it has no answer yet. */
const issuesOf = (name: string, issues: readonly ValidationIssue[], draftIssue: ValidationIssue | undefined) => {
  const found = issues.filter(({ question, code }) => question === name && !(draftIssue && code === 'required'));
  return draftIssue ? [...found, draftIssue] : found;
};

/**
 * How many rows to mount: at least `needed`, and then batch after batch. Once all are there it stays at all,
 * or an answer that inserts a question would unmount the last card and what is being typed or recorded in it.
 */
function useMountedRows(total: number, needed: number): number {
  const [count, setCount] = useState(needed);
  const mounted = Math.max(count, needed) >= total ? Number.POSITIVE_INFINITY : Math.max(count, needed);
  if (mounted !== count) setCount(mounted);
  useEffect(() => {
    if (mounted === Number.POSITIVE_INFINITY) return;
    const mountMore = () => startTransition(() => setCount((latest) => Math.max(latest, mounted + BATCH_ROWS)));
    // The first cards show before the next are begun. A tap comes in between at any time, as each is a transition.
    if (mounted === needed) return onNextFrame(mountMore);
    mountMore();
  }, [mounted, needed]);
  return mounted;
}

type SharedRowProps = Omit<
  QuestionRowProps,
  'question' | 'previous' | 'value' | 'issues' | 'assist' | 'highlighted' | 'splitLayout' | 'onAnswer' | 'choiceWidth'
>;

interface RowsProps extends SharedRowProps {
  questions: readonly QuestionRecord[];
  issues: readonly ValidationIssue[];
  draftIssues: ReadonlyMap<string, ValidationIssue>;
  assists: Assists['assists'];
  highlighted: string | undefined;
  /** The question that the form is about to scroll to. */
  wanted: string | undefined;
  wide: boolean;
  answerOf: (question: string) => (value?: AnswerValue) => void;
}

function Rows({ width, ...props }: RowsProps & { width: number }) {
  const { questions, issues, draftIssues, assists, highlighted, wanted, wide, answerOf, ...shared } = props;
  const { View, Text } = useElements();
  // "Next" scrolls to the first issue, so that card can't wait for its batch either.
  const target = wanted ?? issues[0]?.question;
  const targetIndex = questions.findIndex(({ name }) => name === target);
  const mounted = useMountedRows(questions.length, Math.max(0, targetIndex) + FIRST_ROWS);
  const choiceWidth = Math.floor(wide ? answerWidthBesidePrompt(width) : width);
  // A note may announce questions that this death leaves out.
  const asksNothing = questions.every(({ control }) => control === 'note');
  return (
    <>
      {questions.slice(0, mounted).map((question, index) => (
        <QuestionRow
          key={question.name}
          {...shared}
          question={question}
          previous={questions[index - 1]}
          value={shared.data[question.name]}
          issues={issuesOf(question.name, issues, draftIssues.get(question.name))}
          assist={assists.get(question.name)}
          highlighted={highlighted === question.name}
          splitLayout={wide && question.control !== 'note'}
          choiceWidth={choiceWidth}
          onAnswer={answerOf(question.name)}
        />
      ))}
      {mounted < questions.length && (
        <View
          aria-busy
          testID="questions-to-come"
          style={{ height: (questions.length - mounted) * ESTIMATED_ROW_HEIGHT }}
        />
      )}
      {asksNothing && (
        <View style={styles.question}>
          <Text testID="section-empty" style={styles.hint}>
            {shared.messages.noQuestionsHere}
          </Text>
        </View>
      )}
    </>
  );
}

/** Measures the cards' width once for all sections; a choice list that measured itself would mount twice. */
export const SectionQuestions = memo(function SectionQuestions({ section, ...props }: RowsProps & { section: string }) {
  const { View } = useElements();
  const list = useRef(null);
  const [width, setWidth] = useWidth(list);
  return (
    <View ref={list} onLayout={({ nativeEvent }) => setWidth(nativeEvent.layout.width)} style={styles.cardRows}>
      {width !== undefined && <Rows key={section} {...props} width={width} />}
    </View>
  );
});
