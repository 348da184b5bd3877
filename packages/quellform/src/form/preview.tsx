/** All answers of the interview on one read-only page. */
import { useEffect, useRef, useState } from 'react';
import { formatDateAnswer } from '../controls/dateText';
import { chosenText } from '../controls/questionReading';
import type { UiMessages } from '../engine/messages';
import { relevanceTest } from '../engine/rules';
import { isAnswerable } from '../engine/session';
import { localizeText } from '../engine/translations';
import type { AnswerMap, AnswerValue, InstrumentDefinition, QuestionRecord } from '../engine/types';
import { isEmpty } from '../engine/values';
import { controlStyles, formStyles as styles } from '../theme/styles';
import { domElement } from '../theme/themeBridge';
import { useElements } from './elements';
import { choiceWordsIn, fillAnswerReferences, splitCode } from './questionTexts';
import { plainText } from './richText';

export const previewAnswer = (
  question: QuestionRecord,
  value: AnswerValue,
  locale: string,
  messages: UiMessages,
): string => {
  if (Array.isArray(value)) return value.map((answer) => chosenText(question, answer, locale)).join(', ');
  switch (typeof value) {
    case 'string':
      return question.control === 'date'
        ? formatDateAnswer(question, value, locale)
        : chosenText(question, value, locale);
    case 'boolean':
      return value ? messages.yes : messages.no;
    case 'number':
      return String(value);
    case 'object': {
      const names = [value?.name, value?.originalName, value?.fileName, value?.uri];
      return names.find((name): name is string => typeof name === 'string' && name !== '') ?? messages.recorded;
    }
    default:
      return messages.recorded;
  }
};

interface PreviewProps {
  instrument: InstrumentDefinition;
  /** With its calculated answers. */
  data: AnswerMap;
  locale: string;
  messages: UiMessages;
  showQuestionCodes: boolean;
  /** The way back stays at the bottom of the phone instead of the end of a long list. */
  compact: boolean;
  onBack: () => void;
}

function Answered({
  question,
  instrument,
  data,
  locale,
  messages,
  showQuestionCodes,
}: PreviewProps & { question: QuestionRecord }) {
  const { View, Text } = useElements();
  const { name } = question;
  const label = plainText(localizeText(question.label, locale, name));
  const { code, text } = splitCode(fillAnswerReferences(label, data, choiceWordsIn(instrument, locale)));
  return (
    <View testID={`preview-answer-${name}`} style={styles.question}>
      {code !== '' && showQuestionCodes && <Text style={styles.codeChip}>{code}</Text>}
      <Text style={styles.label}>{text}</Text>
      <Text style={styles.previewAnswer}>{previewAnswer(question, data[name], locale, messages)}</Text>
    </View>
  );
}

export function AnswerPreview(props: PreviewProps) {
  const { View, Text, ScrollView, Pressable } = useElements();
  const { instrument, data, messages, compact, onBack } = props;
  const top = useRef<unknown>(null);
  const [keepTop] = useState(() => (node: unknown) => {
    top.current = node;
  });
  // A browser's page stays scrolled to where the form was.
  useEffect(() => {
    domElement(top.current, 'scrollIntoView')?.scrollIntoView({ block: 'start' });
  }, []);
  const isRelevant = relevanceTest(instrument, data);
  const answered = instrument.questions.filter(
    (question) => isAnswerable(question) && !isEmpty(data[question.name]) && isRelevant(question),
  );
  const wayBack = (
    <Pressable role="button" onPress={onBack} style={[controlStyles.button, compact && styles.navButton]}>
      <Text style={[controlStyles.buttonText, compact && styles.navSmallText]}>{messages.backToForm}</Text>
    </Pressable>
  );
  const page = (
    // Nothing in it takes the focus, so whoever scrolls with the keys needs it on the page itself.
    <ScrollView role="region" aria-label={messages.answerPreview} tabIndex={0} style={[styles.root, styles.page]}>
      <View ref={keepTop} style={[styles.shell, styles.content]}>
        <Text style={styles.progress}>{messages.answeredQuestions(answered.length)}</Text>
        <Text role="heading" style={styles.sectionTitle}>
          {messages.answerPreview}
        </Text>
        <Text style={styles.previewIntro}>{messages.previewIntro}</Text>
        {answered.length === 0 ? (
          <Text style={styles.previewEmpty}>{messages.noAnswers}</Text>
        ) : (
          <View style={styles.sectionCard}>
            {answered.map((question) => (
              <Answered key={question.name} question={question} {...props} />
            ))}
          </View>
        )}
        {!compact && <View style={styles.footer}>{wayBack}</View>}
      </View>
    </ScrollView>
  );
  if (!compact) return page;
  return (
    <View style={styles.root}>
      {page}
      <View style={[styles.navigation, styles.footerBar]}>{wayBack}</View>
    </View>
  );
}
