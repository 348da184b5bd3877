/** The date control, and entry of whole dates: by the device's calendar, or as day, month and year. */
import { useRef } from 'react';
import { isValidIsoDate } from '../engine/rules';
import { isEmpty } from '../engine/values';
import type { PlatformServices } from '../platformServices';
import { controlStyles as styles } from '../theme/styles';
import { useFormTheme } from '../theme/theme';
import type { RoleStyle } from '../theme/themeBridge';
import { DateSelector, DateTextInput, dateAnswer, useDateEntry, YearStepper } from './datePartial';
import { formatDdMmmYyyy, ISO_DATE, monthOptions } from './dateText';
import { useDeviceAnswer } from './deviceAnswer';
import { useDraftIssue, useHalfEntry } from './draftIssue';
import { type ControlProps, useHost, useServices } from './host';
import { foldDigits } from './numberText';
import { FocusRingInput, fieldState, Glyph, questionId, useThemeColours } from './parts';
import { controlLabel, dateBounds, hasAppearance } from './questionReading';
import type { DateInputHandle, Focusable, TextInputElementProps } from './types';

/**
 * Chooses the form of entry, first by the question's appearance and then by what the host offers.
 * Each branch passes the same props on, so the forms answer alike.
 */
export function DateControl(props: ControlProps) {
  const { question, platform } = props;
  const { PartialSelect, Select } = useHost();
  const { pickDate } = useServices(platform);
  if (hasAppearance(question, 'month-year')) {
    return PartialSelect ? <DateSelector {...props} /> : <DateTextInput {...props} />;
  }
  if (hasAppearance(question, 'year')) {
    // Without PartialSelect the year is typed. With it, a host that also has Select shows lists,
    // and one that lacks Select steps through the years.
    if (!PartialSelect) return <DateTextInput {...props} yearOnly />;
    return Select ? <DateSelector {...props} yearOnly /> : <YearStepper {...props} />;
  }
  // The device's calendar is used where there is one; otherwise day, month and year are entered
  // apart.
  return pickDate ? <DatePickerButton {...props} pickDate={pickDate} /> : <DateParts {...props} />;
}

type PickDate = NonNullable<PlatformServices['pickDate']>;

/**
 * Shows the answer as a button that opens the device's calendar, starting from the present answer.
 * While the calendar is opening the button is disabled, so a second press cannot open another.
 */
function DatePickerButton({ pickDate, ...props }: ControlProps & { pickDate: PickDate }) {
  const { question, value, data, locale, messages, issues, onAnswer } = props;
  const { Pressable, Text } = useHost();
  const theme = useFormTheme();
  const { busy, press } = useDeviceAnswer(() => pickDate(question, data, dateAnswer(props)), onAnswer);
  const readOnly = question.readOnly ?? false;
  const answered = !isEmpty(value);
  const answer = answered ? formatDdMmmYyyy(String(value), locale) : messages.selectDate;
  // The opening notice takes the place of the answer while the calendar is awaited.
  const text = busy ? messages.openingCalendar : answer;

  // The spoken label replaces the text inside the button, so it has to carry both the question and
  // the answer, as in "born, 02-Jan-2024".
  return (
    <Pressable
      role="button"
      aria-label={`${controlLabel(question, locale)}, ${text}`}
      aria-disabled={busy || readOnly}
      aria-invalid={issues.length > 0 || undefined}
      disabled={busy || readOnly}
      testID={questionId(question.name)}
      onPress={press}
      style={[
        styles.input,
        theme && styles.dateButton,
        issues.length > 0 && styles.inputError,
        (busy || readOnly) && styles.buttonDisabled,
      ]}
    >
      <Text
        style={
          theme
            ? [styles.dateButtonText, !answered && styles.dateButtonPlaceholder]
            : answered
              ? styles.choiceText
              : styles.hint
        }
      >
        {text}
      </Text>
      {theme && <Glyph icon="calendar" color={theme.textMuted} size={22} />}
    </Pressable>
  );
}

/**
 * The parts as text, just as entered: each may be blank or incomplete, and the month is a number,
 * not a name.
 */
interface TypedDate {
  day: string;
  month: string;
  year: string;
}

/**
 * Splits "2023-02-28" into its three parts. An absent answer, or one not in that form, gives three
 * blanks.
 */
const readParts = (answer: string | undefined): TypedDate => {
  const [, year = '', month = '', day = ''] = ISO_DATE.exec(answer ?? '') ?? [];
  return { day, month, year };
};

/**
 * The reverse of readParts. A day "5" and month "2" of 2023 are padded to 2023-02-05, while 31
 * February gives undefined. The year is not padded, so it has to be typed in full.
 */
const joinParts = ({ day, month, year }: TypedDate): string | undefined => {
  const date = `${year}-${month.padStart(2, '0')}-${day.padStart(2, '0')}`;
  return isValidIsoDate(date) ? date : undefined;
};

/**
 * Blank parts count as half typed too, so a caller has to check separately whether anything was
 * entered.
 */
const isHalfTyped = (parts: TypedDate) => joinParts(parts) === undefined;

/**
 * Enters a date as day, month and year. Typing, the month list and the browser's calendar all end
 * in commit, which stores the parts, reports or clears the issue, and answers.
 */
function DateParts(props: ControlProps) {
  const { question, locale, messages, issues, onAnswer } = props;
  const { View, Text, Select } = useHost();
  const report = useDraftIssue(props);
  // Half a date has no answer to be read back from, so the parts are kept beside the answer. An
  // answer set elsewhere is split into parts by readParts.
  const [parts, keep] = useDateEntry(dateAnswer(props), readParts, isHalfTyped);
  const message = messages.invalidDate('DD-MMM-YYYY', formatDdMmmYyyy('1986-07-16', locale));
  const isBegun = Object.values(parts).some((part) => part !== '');
  // Untouched fields are half typed as well, so the message is given only once some part is
  // filled.
  useHalfEntry(question.name, isBegun && isHalfTyped(parts) ? message : undefined);
  const monthField = useRef<Focusable>(null);
  const yearField = useRef<Focusable>(null);
  // The month is either a list or a text field, and this one callback holds whichever is drawn, so
  // the day can pass the focus on to both.
  const toMonth = (field: Focusable | null) => {
    monthField.current = field;
  };
  const toYear = (field: Focusable | null) => {
    yearField.current = field;
  };
  const readOnly = question.readOnly ?? false;
  const id = (suffix: string) => questionId(question.name, suffix);

  const commit = (next: TypedDate) => {
    // Entries from every source come through here, so this one line keeps a read-only answer from
    // changing.
    if (readOnly) return;
    const date = joinParts(next);
    // A day or month of one digit is enough, but the year needs four. Until then a wrong date is
    // merely unfinished and raises no issue.
    const complete = next.day !== '' && next.month !== '' && next.year.length === 4;
    // The parts are stored even when they make no date, so the typed digits survive the undefined
    // answer that follows.
    keep(next, date);
    // Reporting undefined clears an issue left by an earlier entry.
    report(date === undefined && complete ? { question: question.name, code: 'type', message } : undefined);
    // Unfinished parts answer undefined, which withdraws a date given before.
    onAnswer(date);
  };
  const type = (part: keyof TypedDate, typed: string, next?: Focusable | null) => {
    const length = part === 'year' ? 4 : 2;
    // Digits of other scripts are folded first, because \D would otherwise strip them: "३१"
    // becomes "31" and not nothing.
    const digits = foldDigits(typed).replace(/\D/g, '').slice(0, length);
    commit({ ...parts, [part]: digits });
    // The focus moves on only when the part is full: "5" stays in the day, as a second digit may
    // follow, while "05" goes on to the month. The year has no next field.
    if (digits.length === length) next?.focus();
  };
  // Shared by the typed parts. The satisfies check keeps the literal types while making sure that
  // each property suits a text input.
  const field = {
    'aria-describedby': id('-format'),
    ...fieldState(readOnly, issues.length > 0),
    autoCapitalize: 'none',
    autoCorrect: false,
    keyboardType: 'number-pad',
    inputMode: 'numeric',
  } satisfies TextInputElementProps;
  const { fontScale = 1 } = useThemeColours();
  // The width grows with the font scale so that the digits keep their room. It has to be a plain
  // number in the given shape; a percentage would turn into NaN.
  const partStyle = (shape: RoleStyle) => [
    styles.input,
    styles.datePart,
    shape,
    { width: Number(shape.width) * fontScale },
    readOnly && styles.inputReadOnly,
  ];

  return (
    <View role="group" aria-labelledby={id('-label')} aria-describedby={id('-format')} style={styles.dateGroup}>
      <Text id={id('-label')} style={styles.hidden}>
        {controlLabel(question, locale)}
      </Text>
      <View style={[styles.dateField, issues.length > 0 && styles.inputError, readOnly && styles.inputReadOnly]}>
        <FocusRingInput
          {...field}
          aria-label={messages.day}
          placeholder="DD"
          maxLength={2}
          value={parts.day}
          onChangeText={(typed) => type('day', typed, monthField.current)}
          style={partStyle(styles.datePartDay)}
          testID={id('-day')}
        />
        <DateSeparator />
        {Select ? (
          <Select
            ref={toMonth}
            accessibilityLabel={messages.month}
            disabled={readOnly}
            options={monthOptions(locale)}
            value={parts.month}
            onValueChange={(month) => {
              commit({ ...parts, month });
              // Going back to the blank entry clears the month and leaves the focus where it is.
              if (month !== '') yearField.current?.focus();
            }}
            style={[styles.input, styles.datePart, styles.datePartMonth, readOnly && styles.inputReadOnly]}
            testID={id('-month')}
          />
        ) : (
          <FocusRingInput
            {...field}
            ref={toMonth}
            aria-label={messages.month}
            placeholder="MM"
            maxLength={2}
            value={parts.month}
            onChangeText={(typed) => type('month', typed, yearField.current)}
            style={partStyle(styles.datePartDay)}
            testID={id('-month')}
          />
        )}
        <DateSeparator />
        <FocusRingInput
          {...field}
          ref={toYear}
          aria-label={messages.year}
          placeholder="YYYY"
          maxLength={4}
          value={parts.year}
          onChangeText={(typed) => type('year', typed)}
          style={partStyle(styles.datePartYear)}
          testID={id('-year')}
        />
      </View>
      <BrowserCalendar {...props} onPick={(date) => commit(readParts(date))} />
      <Text id={id('-format')} testID={id('-format')} style={styles.formatHint}>
        {messages.dateFormatHint}
      </Text>
    </View>
  );
}

/**
 * Hidden from screen readers, since the fields on both sides have labels of their own.
 */
function DateSeparator() {
  const { Text } = useHost();
  return (
    <Text aria-hidden style={styles.dateSeparator}>
      -
    </Text>
  );
}

/**
 * Its coordinates belong to the 24 by 24 box set by viewBox, so the two have to change together.
 */
const CALENDAR_OUTLINE = 'M6 5h12a2 2 0 0 1 2 2v12a2 2 0 0 1-2 2H6a2 2 0 0 1-2-2V7a2 2 0 0 1 2-2zM8 3v4M16 3v4M4 11h16';

/** The browser's own date field, which is never seen: a button opens its calendar. */
function BrowserCalendar(props: ControlProps & { onPick: (date: string) => void }) {
  const { question, locale, messages, onPick } = props;
  const { Pressable, Text, DateInput, Svg, SvgPath } = useHost();
  const picker = useRef<DateInputHandle>(null);
  // A host without such a field gets no calendar button. The return stands after the hooks, which
  // have to run in the same order at each drawing.
  if (!DateInput) return null;
  const readOnly = question.readOnly ?? false;
  const open = () => {
    try {
      // The browser may refuse to open its calendar and throw. The field then takes the focus
      // instead, so that the press is not lost.
      picker.current?.showPicker();
    } catch {
      picker.current?.focus?.();
    }
  };
  // The field is kept out of the tab order and hidden from screen readers, so the button is the
  // way to it. A picked date goes through onPick into the three parts, and the question's bounds
  // limit what the calendar offers.
  return (
    <>
      <DateInput
        ref={picker}
        aria-hidden
        tabIndex={-1}
        accessibilityLabel={controlLabel(question, locale)}
        locale={locale}
        readOnly={readOnly}
        {...dateBounds(question)}
        value={dateAnswer(props) ?? ''}
        onChangeText={onPick}
        style={styles.hiddenPicker}
        testID={questionId(question.name)}
      />
      <Pressable
        role="button"
        aria-label={messages.openCalendar}
        aria-disabled={readOnly}
        disabled={readOnly}
        testID={questionId(question.name, '-calendar')}
        onPress={open}
        style={[styles.stepButton, readOnly && styles.buttonDisabled]}
      >
        <Text aria-hidden style={styles.stepGlyph}>
          {Svg && SvgPath ? (
            <Svg width={22} height={22} viewBox="0 0 24 24" fill="none" aria-hidden focusable={false}>
              <SvgPath
                d={CALENDAR_OUTLINE}
                stroke="currentColor"
                strokeWidth={2}
                strokeLinecap="round"
                strokeLinejoin="round"
              />
            </Svg>
          ) : (
            '\u{1f4c5}'
          )}
        </Text>
      </Pressable>
    </>
  );
}
