/** Question controls on screen over React Native's own elements, with a form around them that keeps the answer. */
import { act, fireEvent, render, screen } from '@testing-library/react';
import { useState } from 'react';
import { Image, Modal, Pressable, Text, TextInput, View } from 'react-native';
import { createWhoVaQuestionControls } from '../controls/createWhoVaQuestionControls';
import type {
  QuestionControlPrimitives,
  QuestionControlProps,
  QuestionControls,
  SelectElementProps,
} from '../controls/types';
import type { AnswerValue, QuestionRecord, ValidationIssue } from '../engine/types';
import { defaultFormTheme, FormThemeContext } from '../theme/theme';

const elements: QuestionControlPrimitives = { View, Text, TextInput, Pressable, Image, Modal };

/** A browser's own drop-down. */
export const Select = ({
  options,
  emptyOptionLabel,
  onValueChange,
  accessibilityLabel,
  testID,
  ...rest
}: SelectElementProps) => (
  <select
    ref={rest.ref as never}
    value={rest.value}
    disabled={rest.disabled ?? false}
    aria-label={accessibilityLabel}
    data-testid={testID}
    onChange={(event) => onValueChange(event.target.value)}
  >
    <option value="">{emptyOptionLabel}</option>
    {options.map(({ value, label }) => (
      <option key={value} value={value}>
        {label}
      </option>
    ))}
  </select>
);

interface Drawing extends Partial<Omit<QuestionControlProps, 'question' | 'onAnswer' | 'onDraftIssue'>> {
  host?: Partial<QuestionControlPrimitives>;
  /** Shows the control as in a form that has a theme. */
  themed?: boolean;
}

interface FormProps {
  question: QuestionRecord;
  Control: QuestionControls['Control'];
  props: Partial<QuestionControlProps>;
  /** Every answer that the control gave, undefined for a cleared one. */
  answers: AnswerValue[];
  hand: { draftIssue?: ValidationIssue | undefined; answer?: (value: AnswerValue) => void };
}

function Form({ question, Control, props, answers, hand }: FormProps) {
  const [value, setValue] = useState(props.value);
  const [onDraftIssue] = useState(() => (_question: string, issue?: ValidationIssue) => {
    hand.draftIssue = issue;
  });
  hand.answer = setValue;
  const onAnswer = (answer?: AnswerValue) => {
    answers.push(answer);
    setValue(answer);
  };
  return <Control data={{}} locale="en" issues={[]} {...props} {...{ question, value, onAnswer, onDraftIssue }} />;
}

export function drawControl(question: QuestionRecord, { host, themed = false, ...props }: Drawing = {}) {
  const { Control } = createWhoVaQuestionControls({ ...elements, ...host });
  const answers: AnswerValue[] = [];
  const hand: FormProps['hand'] = {};
  const { unmount } = render(
    <FormThemeContext value={themed ? defaultFormTheme : undefined}>
      <Form {...{ question, Control, props, answers, hand }} />
    </FormThemeContext>,
  );
  return {
    answers,
    unmount,
    draftIssue: () => hand.draftIssue,
    answerElsewhere: (value: AnswerValue) => act(() => hand.answer?.(value)),
  };
}

/** The question's element with this suffix; none is its main element. */
export const part = (question: QuestionRecord, suffix = '') => screen.getByTestId(`question-${question.name}${suffix}`);

export const shownText = (question: QuestionRecord, suffix = '') => (part(question, suffix) as HTMLInputElement).value;

/** Presses an element, or the button of this name, and waits for what follows at once. */
export const press = (target: HTMLElement | string) =>
  act(async () => {
    fireEvent.click(typeof target === 'string' ? screen.getByRole('button', { name: target }) : target);
  });

export const enterText = (field: HTMLElement, text: string) => fireEvent.change(field, { target: { value: text } });
