/** One question as a card: its prompt, its control, its problems and what the form has to say about the answer. */
import { memo, useCallback, useEffect, useState } from 'react';
import type { UiMessages } from '../engine/messages';
import { isAnswerable } from '../engine/session';
import type { AnswerMap, AnswerValue, QuestionControl, QuestionRecord, ValidationIssue } from '../engine/types';
import { isEmpty } from '../engine/values';
import type { PlatformServices } from '../platformServices';
import { type formStyles, formStyles as styles } from '../theme/styles';
import type { Assist, AssistAction } from './assists/assistRules';
import { AssistRows, NarrativeTip } from './assists/assists';
import { useElements } from './elements';
import { type CardTexts, type ChoiceWords, cardTexts, inlineIssueMessage, textsNameAnswers } from './questionTexts';
import { plainText } from './richText';

export interface QuestionRowProps {
  question: QuestionRecord;
  /** The question above it on the page. */
  previous: QuestionRecord | undefined;
  value: AnswerValue;
  data: AnswerMap;
  choiceWords: ChoiceWords;
  condensePrompts: boolean;
  showSourceGuidance: boolean;
  issues: readonly ValidationIssue[];
  assist: Assist | undefined;
  highlighted: boolean;
  choiceColumns: number;
  choiceWidth: number;
  /** The prompt beside the control instead of above it. */
  splitLayout: boolean;
  errorStyle: typeof formStyles.questionError | undefined;
  locale: string;
  messages: UiMessages;
  platform: PlatformServices | undefined;
  showEnglish: boolean;
  showQuestionCodes: boolean;
  onAnswer: (value?: AnswerValue) => void;
  onDraftIssue: (name: string, issue?: ValidationIssue) => void;
  onAssist: (action: AssistAction, name: string) => void;
  /** Without a node when the card goes. */
  registerNode: (name: string, node: unknown) => void;
}

/** The controls that look at the other answers. */
const READS_ANSWERS: ReadonlySet<QuestionControl> = new Set(['audio', 'barcode', 'date', 'file', 'geopoint', 'image']);

/** A longer instruction is folded once the interviewer has seen it. */
const PROMPT_COLLAPSE_LENGTH = 120;

/** Whether one must look at the other answers to render the question. */
const readsAnswers = ({ question, previous }: QuestionRowProps) =>
  READS_ANSWERS.has(question.control) ||
  textsNameAnswers(question) ||
  (previous !== undefined && textsNameAnswers(previous));

const sameRow = (before: QuestionRowProps, after: QuestionRowProps): boolean => {
  const names = Object.keys(after) as (keyof QuestionRowProps)[];
  return (
    names.length === Object.keys(before).length &&
    names.every((name) => {
      if (name === 'data') return before.data === after.data || !readsAnswers(after);
      if (name === 'assist') return before.assist?.key === after.assist?.key;
      if (name === 'issues') {
        return (
          before.issues.length === after.issues.length &&
          before.issues.every(({ message }, index) => message === after.issues[index]?.message)
        );
      }
      return Object.is(before[name], after[name]);
    })
  );
};

const BADGE_SIZE = 22;

function AnsweredBadge({ name }: { name: string }) {
  const { View, Text } = useElements();
  return (
    <View role="img" aria-label="Answered" testID={`question-status-${name}`} style={styles.questionStatusBadge}>
      <Text aria-hidden style={styles.questionStatusBadgeText}>
        ✓
      </Text>
    </View>
  );
}

interface CardProps extends QuestionRowProps {
  texts: CardTexts;
}

function PromptLine({ question, texts, issues, value, condensePrompts, ...props }: CardProps) {
  const { View, Text, RichText, seenLongPrompts } = useElements();
  const { name, required, control } = question;
  const { locale, messages, showQuestionCodes } = props;
  const { code, label, instruction, labelEnglish } = texts;
  const plain = plainText(label);
  const collapsible = condensePrompts && instruction && plain.length > PROMPT_COLLAPSE_LENGTH;
  const [collapsed, setCollapsed] = useState(() => collapsible && seenLongPrompts.has(name));
  useEffect(() => {
    if (collapsible) seenLongPrompts.add(name);
  }, [collapsible, name, seenLongPrompts]);
  const folded = collapsible && collapsed;
  const hasStatus = isAnswerable(question);
  const answered = hasStatus && !isEmpty(value) && issues.length === 0;
  return (
    <>
      {code !== '' && showQuestionCodes && (
        <Text testID={`question-code-${name}`} style={styles.codeChip}>
          {code}
        </Text>
      )}
      {instruction && (
        <Text testID={`question-instruction-${name}`} style={styles.instructionTag}>
          {messages.interviewer}
        </Text>
      )}
      <View style={styles.questionHeader}>
        <Text
          lang={locale}
          accessibilityLanguage={locale}
          {...(instruction && { 'aria-label': `${messages.interviewerInstruction}: ${plain}` })}
          {...(collapsible && {
            role: 'button',
            'aria-expanded': !folded,
            onPress: () => setCollapsed(!folded),
          })}
          {...(folded && { numberOfLines: 1 })}
          style={[
            styles.label,
            styles.labelWithStatus,
            instruction && styles.labelInstruction,
            // Nothing follows a note's words, so its colour ends as close below them as it begins above.
            control === 'note' && texts.hint === '' && labelEnglish === '' && { marginBottom: 0 },
          ]}
        >
          <RichText source={label} />
          {required && control !== 'note' && <Text style={styles.required}>{'\u00a0*'}</Text>}
        </Text>
        {/* The room of the badge is kept from the start: a prompt that broke anew would move the whole page. */}
        {answered ? <AnsweredBadge name={name} /> : hasStatus && <View style={{ width: BADGE_SIZE }} />}
      </View>
      {labelEnglish !== '' && !folded && (
        <Text lang="en" accessibilityLanguage="en" testID={`question-english-${name}`} style={styles.english}>
          <RichText source={labelEnglish} />
        </Text>
      )}
    </>
  );
}

function Lead(props: CardProps) {
  const { Text, RichText } = useElements();
  const { question, texts } = props;
  const { repeatedPrompt, hint, hintEnglish, guidance } = texts;
  return (
    <>
      {!repeatedPrompt && <PromptLine {...props} />}
      {hint !== '' && (
        <Text style={styles.hint}>
          <RichText source={hint} plainColor />
        </Text>
      )}
      {hintEnglish !== '' && (
        <Text lang="en" testID={`question-hint-english-${question.name}`} style={styles.english}>
          <RichText source={hintEnglish} plainColor />
        </Text>
      )}
      {guidance !== '' && (
        <Text style={styles.guidance}>
          <RichText source={guidance} />
        </Text>
      )}
    </>
  );
}

function Answer(props: CardProps) {
  const { Text, Control } = useElements();
  const { question, texts, issues, assist, messages, onAssist } = props;
  const { value, data, locale, showEnglish, platform, onAnswer, onDraftIssue, choiceColumns, choiceWidth } = props;
  const { name } = question;
  return (
    <>
      <Control
        {...{ question, value, data, locale, showEnglish, messages, issues, platform, choiceColumns, choiceWidth }}
        onAnswer={onAnswer}
        onDraftIssue={onDraftIssue}
      />
      {!texts.hint.includes(messages.narrativeTip) && <NarrativeTip name={name} text={messages.narrativeTip} />}
      {issues.map((issue) => (
        <Text key={`${issue.code}:${issue.message}`} role="alert" aria-live="polite" style={styles.error}>
          {inlineIssueMessage(issue, texts.label, messages)}
        </Text>
      ))}
      <AssistRows assist={assist} name={name} onAssist={onAssist} />
    </>
  );
}

export const QuestionRow = memo(function QuestionRow(props: QuestionRowProps) {
  const { View } = useElements();
  const { question, issues, errorStyle, highlighted, splitLayout, registerNode } = props;
  const { name } = question;
  const texts = cardTexts(question, props.previous, props);
  const register = useCallback((node: unknown) => registerNode(name, node), [name, registerNode]);
  return (
    <View
      ref={register}
      testID={`question-card-${name}`}
      style={[
        styles.question,
        question.control === 'note' && styles.note,
        issues.length > 0 && errorStyle,
        highlighted && styles.questionHighlight,
        splitLayout && styles.questionRow,
      ]}
    >
      <View style={splitLayout && styles.questionLead}>
        <Lead {...props} texts={texts} />
      </View>
      <View style={splitLayout && styles.questionBody}>
        <Answer {...props} texts={texts} />
      </View>
    </View>
  );
}, sameRow);
