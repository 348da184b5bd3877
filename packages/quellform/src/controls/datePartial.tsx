/** Entry of dates of which only the year, or the month and the year, are asked for. */
import { useMemo, useState } from 'react';
import { validateAnswer } from '../engine/rules';
import { controlStyles as styles } from '../theme/styles';
import {
  dateOrderExample,
  formatDateAnswer,
  ISO_DATE,
  monthOptions,
  type YearSpan,
  yearOptions,
  yearSpan,
  yearText,
} from './dateText';
import { useDraftIssue, useHalfEntry } from './draftIssue';
import { type ControlProps, useHost } from './host';
import { StepButton } from './numberField';
import { foldDigits } from './numberText';
import { FocusRingInput, fieldState, questionId } from './parts';
import { controlLabel, dateBounds } from './questionReading';
import type { SelectElementProps } from './types';

/**
 * A value that is not a string counts as no answer, so the code below deals with text or undefined
 * alone.
 */
export const dateAnswer = ({ value }: ControlProps) => (typeof value === 'string' ? value : undefined);

/**
 * What stands in a control's fields while it makes up an answer. The control's own answers leave it as it is; an answer
 * from elsewhere replaces it, except that a cleared answer leaves what `keepWhenCleared` accepts.
 */
export function useDateEntry<Entry>(
  answer: string | undefined,
  read: (answer: string | undefined) => Entry,
  keepWhenCleared: (entry: Entry) => boolean = () => false,
) {
  // The entry is stored with the answer it belongs to; comparing that answer on a later render
  // tells the control's own answer from a foreign one.
  const [state, setState] = useState(() => ({ entry: read(answer), answer }));
  let { entry } = state;
  if (answer !== state.answer) {
    if (answer !== undefined || !keepWhenCleared(entry)) entry = read(answer);
    // Setting state while rendering makes React render again at once, before the old entry is
    // shown. The new answer is stored even when the entry is kept: otherwise the two would differ
    // on every pass and React would stop with an error.
    setState({ entry, answer });
  }
  // The second argument has to be the value the answer will have after the change. With any other,
  // the next render takes the answer for a foreign one and reads the entry anew, which loses a
  // half-made choice.
  return [entry, (next: Entry, own: string | undefined) => setState({ entry: next, answer: own })] as const;
}

/**
 * yearSpan makes a new object on each call, so the two numbers are the dependencies; the object
 * itself would rebuild the list on every render.
 */
const useYearOptions = ({ first, last }: YearSpan) => useMemo(() => yearOptions({ first, last }), [first, last]);

/** The host's drop-down, where it has one. */
function PartialSelect(props: SelectElementProps) {
  const { PartialSelect: HostSelect } = useHost();
  return HostSelect ? <HostSelect {...props} /> : null;
}

/**
 * Only the first day of a month is read: "2024-05-01" gives month "05" and year "2024", while
 * "2024-05-17" leaves both empty.
 */
const readSelection = (answer: string | undefined) => {
  const [, year = '', month = ''] = /^(\d{4})-(\d{2})-01$/.exec(answer ?? '') ?? [];
  return { month, year };
};

/** Both lists show words until something is chosen. */
const roomForPrompt = { width: 'auto', minWidth: 68, borderBottomWidth: 0, paddingHorizontal: 12 } as const;

const firstOfMonth = (date: string) => `${date.slice(0, 7)}-01`;

export function DateSelector({ yearOnly = false, ...props }: ControlProps & { yearOnly?: boolean }) {
  const { question, data, locale, messages, issues, onAnswer } = props;
  const { View, Text } = useHost();
  const report = useDraftIssue(props);
  const [selection, keep] = useDateEntry(dateAnswer(props), readSelection);
  const isHalf = !yearOnly && (selection.month === '') !== (selection.year === '');
  const example = formatDateAnswer(question, '1986-07-16', locale);
  useHalfEntry(question.name, isHalf ? messages.invalidDate('MMM-YYYY', example) : undefined);
  const bounds = dateBounds(question);
  const years = useYearOptions(yearSpan(bounds));
  const label = controlLabel(question, locale);
  const readOnly = question.readOnly ?? false;
  // Bounds count from the first of their month: with a minimum of 2024-05-20, 2024-05-01 still
  // passes. Comparing text is enough, because ISO dates of equal width sort in calendar order.
  const isOutside = (date: string) =>
    (bounds.min !== undefined && date < firstOfMonth(bounds.min)) ||
    (bounds.max !== undefined && date > firstOfMonth(bounds.max));
  // Without a year all twelve months are offered. With a maximum of 2024-06-30 and the year 2024,
  // the list ends at June.
  const months = monthOptions(locale).filter(
    ({ value }) => selection.year === '' || !isOutside(`${selection.year}-${value}-01`),
  );

  const choose = (part: 'month' | 'year', chosen: string) => {
    if (readOnly) return;
    const next = { ...selection, [part]: chosen };
    if (next.year === '' || (!yearOnly && next.month === '')) {
      // Storing undefined matches the cleared answer, so the half selection survives it. Emptying
      // the month of "2024-05-01" thus leaves "2024" in the year list.
      keep(next, undefined);
      onAnswer();
      report();
      return;
    }
    const date = `${next.year}-${yearOnly ? '01' : next.month}-01`;
    const [problem] = validateAnswer(question, date, data, locale, messages);
    if (!problem && !isOutside(date)) {
      keep(next, date);
      onAnswer(date);
      report();
      return;
    }
    // The month may only be too late for the new year, so that another month can follow. Any other refused choice is
    // emptied: a browser's list doesn't tell when what it shows is chosen again, and the problem would stay.
    const isMonthLate = !yearOnly && part === 'year' && isOutside(date);
    // The answer is left alone here, so the present one is stored with the changed selection. With
    // the answer 2023-11-01 and a maximum of 2024-06-30, choosing 2024 gives 2024-11-01, which is
    // outside: the month is emptied, 2024 stays, and the half entry holds the interviewer until a
    // month follows. A month too early for the new year is emptied in the same way.
    keep(isMonthLate ? { month: '', year: chosen } : { ...selection, [part]: '' }, dateAnswer(props));
    // When the bounds alone refuse the date, validateAnswer has found no problem, and the general
    // constraint message is used.
    report(problem ?? { question: question.name, code: 'constraint', message: messages.invalidConstraint(label) });
  };

  return (
    <View>
      <View
        role="group"
        aria-label={label}
        style={[
          styles.dateField,
          styles.dateGroup,
          { alignSelf: 'flex-start', gap: 0 },
          issues.length > 0 && styles.inputError,
          readOnly && styles.inputReadOnly,
        ]}
      >
        {!yearOnly && (
          <PartialSelect
            accessibilityLabel={messages.month}
            emptyOptionLabel={messages.selectDate}
            disabled={readOnly}
            options={months}
            value={selection.month}
            onValueChange={(month) => choose('month', month)}
            style={[
              styles.input,
              styles.datePart,
              styles.datePartMonth,
              roomForPrompt,
              readOnly && styles.inputReadOnly,
            ]}
            testID={questionId(question.name, '-month')}
          />
        )}
        <PartialSelect
          accessibilityLabel={messages.year}
          emptyOptionLabel={messages.selectDate}
          disabled={readOnly}
          options={years}
          value={selection.year}
          onValueChange={(year) => choose('year', year)}
          style={[styles.input, styles.datePart, styles.datePartYear, roomForPrompt, readOnly && styles.inputReadOnly]}
          testID={questionId(question.name, '-year')}
        />
      </View>
      <Text aria-label={label} style={styles.formatHint} testID={questionId(question.name, '-format')}>
        {yearOnly ? messages.year : `${messages.month} / ${messages.year}`}
      </Text>
    </View>
  );
}

const yearSelect = { flexGrow: 1, flexShrink: 1, minWidth: 120 } as const;

export function YearStepper(props: ControlProps) {
  const { question, data, locale, messages, issues, onAnswer } = props;
  const { View } = useHost();
  const report = useDraftIssue(props);
  const { first, last } = yearSpan(dateBounds(question));
  const years = useYearOptions({ first, last });
  const label = controlLabel(question, locale);
  const readOnly = question.readOnly ?? false;
  // Takes the year of any full ISO date. No copy is kept, so the list and both buttons follow the
  // answer.
  const answered = ISO_DATE.exec(dateAnswer(props) ?? '')?.[1];
  const year = answered === undefined ? undefined : Number(answered);

  const choose = (next: string) => {
    // Text still being typed and the empty option stop here and leave the answer as it was, so
    // this control never clears it.
    if (readOnly || !/^\d{4}$/.test(next)) return;
    const date = `${next}-01-01`;
    const [problem] = validateAnswer(question, date, data, locale, messages);
    // Called without a problem as well, which removes the report of an earlier refused year.
    report(problem);
    if (!problem) onAnswer(date);
  };
  const step = (by: number) => {
    // The newest year is first and the oldest is last, so the result stays between them: with 2020
    // as the newest, a step up from 2020 gives 2020. Without an answer, either button starts at
    // the newest year.
    const next = year === undefined ? first : Math.min(first, Math.max(last, year + by));
    choose(yearText(next));
  };

  return (
    <View role="group" aria-label={label} style={styles.numberRow}>
      <StepButton
        glyph="−"
        label={messages.decrease}
        disabled={readOnly || (year !== undefined && year <= last)}
        testID={questionId(question.name, '-year-decrease')}
        onStep={() => step(-1)}
      />
      <PartialSelect
        accessibilityLabel={`${label}: ${messages.year}`}
        emptyOptionLabel={messages.selectYear}
        typedEntry
        disabled={readOnly}
        options={years}
        value={answered ?? ''}
        onValueChange={choose}
        style={[styles.input, issues.length > 0 && styles.inputError, readOnly && styles.inputReadOnly, yearSelect]}
        testID={questionId(question.name, '-year')}
      />
      <StepButton
        glyph="+"
        label={messages.increase}
        disabled={readOnly || (year !== undefined && year >= first)}
        testID={questionId(question.name, '-year-increase')}
        onStep={() => step(1)}
      />
    </View>
  );
}

/** Typed entry of a year or of "YYYY-MM", for hosts without drop-downs. */
export function DateTextInput({ yearOnly = false, ...props }: ControlProps & { yearOnly?: boolean }) {
  const { question, locale, messages, issues, onAnswer } = props;
  const report = useDraftIssue(props);
  const [draft, setDraft] = useState('');
  const readOnly = question.readOnly ?? false;
  const length = yearOnly ? 4 : 7;

  const type = (typed: string) => {
    const text = foldDigits(typed);
    // Text with any other character is dropped whole: draft, report and answer stay as they were.
    if (readOnly || !(yearOnly ? /^\d*$/ : /^[\d-]*$/).test(text)) return;
    const complete = (yearOnly ? /^\d{4}$/ : /^\d{4}-(0[1-9]|1[0-2])$/).test(text);
    const unfinished = !complete && text !== '';
    const { format, example } = dateOrderExample(locale);
    const message = yearOnly ? messages.fourDigitYear : messages.invalidDate(format, example);
    // Complete text needs no draft, since the answer then fills the field, cut to length:
    // "2024-05-01" shows as "2024-05".
    setDraft(unfinished ? text : '');
    report(unfinished ? { question: question.name, code: 'type', message } : undefined);
    // Unfinished text withdraws the earlier answer: deleting the last digit of "2024" leaves the
    // draft "202", a reported problem and no answer.
    onAnswer(complete ? `${text}${yearOnly ? '-01-01' : '-01'}` : undefined);
  };

  return (
    <FocusRingInput
      aria-label={controlLabel(question, locale)}
      {...fieldState(readOnly, issues.length > 0)}
      {...(yearOnly ? { keyboardType: 'number-pad' } : { type: 'month' })}
      placeholder={yearOnly ? 'YYYY' : 'YYYY-MM'}
      maxLength={length}
      value={draft || (dateAnswer(props) ?? '').slice(0, length)}
      onChangeText={type}
      testID={questionId(question.name)}
      style={[styles.input, issues.length > 0 && styles.inputError, readOnly && styles.inputReadOnly]}
    />
  );
}
