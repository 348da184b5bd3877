/** The controls for what is typed: texts, numbers, times, barcodes, ranges and positions. */
import { type ReactNode, useEffect, useEffectEvent, useLayoutEffect, useMemo, useRef, useState } from 'react';
import { NATIONAL_ID_FIELD } from '../engine/nationalId';
import { typeIsValid } from '../engine/rules';
import type { AnswerValue } from '../engine/types';
import { isEmpty } from '../engine/values';
import { controlStyles as styles } from '../form/styles';
import type { PlatformServices } from '../platformServices';
import { useDeviceAnswer } from './deviceAnswer';
import { useDraftIssue } from './draftIssue';
import { type ControlProps, useHost } from './host';
import { NumberField } from './numberField';
import { foldDigits, formatGrouped, withoutGrouping } from './numberText';
import { ChoiceCell, FocusRingInput, fieldState, questionId } from './parts';
import { pendingTextCommits } from './pendingAnswers';
import { controlLabel, hasAppearance, rangeOptions, rangeParameters } from './questionReading';
import type { TextInputElementProps } from './types';

const asText = (value: AnswerValue) => (isEmpty(value) ? '' : String(value));
const textAnswer = (value: AnswerValue) => (typeof value === 'string' ? value : '');
/** An empty field is no answer. */
const orNothing = (text: string) => (text === '' ? undefined : text);

type FieldProps = Pick<ControlProps, 'question' | 'locale' | 'issues'> &
  TextInputElementProps & { value: string; onChangeText: (text: string) => void };

/** A question's text field; a read-only one takes no text. */
function Field({ question, locale, issues, onChangeText, style, ...input }: FieldProps) {
  const readOnly = question.readOnly ?? false;
  return (
    <FocusRingInput
      aria-label={controlLabel(question, locale)}
      {...fieldState(readOnly, issues.length > 0)}
      testID={questionId(question.name)}
      {...input}
      onChangeText={(text) => {
        if (!readOnly) onChangeText(text);
      }}
      style={[styles.input, style, issues.length > 0 && styles.inputError, readOnly && styles.inputReadOnly]}
    />
  );
}

/** Digits and what may stand between them; anything else is no number to be grouped. */
const GROUPABLE = /^[\d\s.,+-]*\d[\d\s.,+-]*$/;

function useTextEntry({ question, value, locale }: ControlProps) {
  const [focused, setFocused] = useState(false);
  const multiline = hasAppearance(question, 'multiline');
  const numbers = hasAppearance(question, 'numbers');
  const text = asText(value);
  // A separator between typed digits would be taken for part of the answer.
  const grouped = hasAppearance(question, 'thousands-sep') && !multiline && !focused && GROUPABLE.test(text);
  const field = {
    multiline,
    secureTextEntry: hasAppearance(question, 'masked') && !multiline,
    autoCapitalize: multiline ? 'sentences' : undefined,
    keyboardType: numbers ? 'number-pad' : undefined,
    inputMode: numbers ? 'numeric' : multiline ? 'text' : undefined,
    style: multiline && styles.narrativeInput,
    onFocus: () => setFocused(true),
  } satisfies TextInputElementProps;
  return {
    field,
    shown: grouped ? formatGrouped(withoutGrouping(text), locale) : text,
    clean: (typed: string) => (numbers ? foldDigits(typed).replace(/[^0-9.+-]/g, '') : typed),
    leave: () => setFocused(false),
  };
}

function PlainText(props: ControlProps) {
  const { question, locale, issues, onAnswer } = props;
  const { field, shown, clean, leave } = useTextEntry(props);
  return (
    <Field
      {...{ question, locale, issues, ...field }}
      value={shown}
      onChangeText={(text) => onAnswer(orNothing(clean(text)))}
      onBlur={leave}
    />
  );
}

interface HeldText {
  text: string;
  /** The answer when typing began. */
  base: AnswerValue;
}

/** Text that becomes the answer only when the field is left, or when somebody asks for it. */
function useHeldText({ value, onAnswer }: ControlProps) {
  const [held, setHeld] = useState<HeldText>();
  const latest = useRef<HeldText>(undefined);
  const committed = useRef(false);
  const keep = (next: HeldText | undefined) => {
    latest.current = next;
    setHeld(next);
  };
  const commit = () => {
    const typed = latest.current;
    if (!typed) return;
    committed.current = true;
    keep(undefined);
    onAnswer(orNothing(typed.text));
  };
  const compare = useEffectEvent(() => {
    const typed = latest.current;
    // Typing may go on before the committed answer is drawn; only an answer from elsewhere replaces it.
    if (typed && committed.current) latest.current = { ...typed, base: value };
    else if (typed && typed.base !== value) keep(undefined);
    committed.current = false;
  });
  useLayoutEffect(() => compare());
  const commitNow = useEffectEvent(commit);
  useEffect(() => {
    const flush = () => commitNow();
    pendingTextCommits.add(flush);
    return () => {
      pendingTextCommits.delete(flush);
      flush();
    };
  }, []);
  return {
    text: held?.text,
    hold: (text: string) => keep({ text, base: latest.current ? latest.current.base : value }),
    commit,
  };
}

/** The engine shortens this answer at once, so it gets only the finished one. */
function NationalIdText(props: ControlProps) {
  const { question, locale, issues } = props;
  const { field, shown, clean, leave } = useTextEntry(props);
  const { text, hold, commit } = useHeldText(props);
  return (
    <Field
      {...{ question, locale, issues, ...field }}
      value={text ?? shown}
      onChangeText={(typed) => hold(clean(typed))}
      onEndEditing={commit}
      onSubmitEditing={commit}
      onBlur={() => {
        leave();
        commit();
      }}
    />
  );
}

export function TextControl(props: ControlProps) {
  return props.question.name === NATIONAL_ID_FIELD ? <NationalIdText {...props} /> : <PlainText {...props} />;
}

export function IntegerControl(props: ControlProps) {
  const { question, value, locale, onAnswer } = props;
  const [focused, setFocused] = useState(false);
  const grouped = hasAppearance(question, 'thousands-sep') && !focused && !isEmpty(value);
  const type = (typed: string) => {
    if (question.readOnly) return;
    const text = foldDigits(typed).replace(/[^0-9-]/g, '');
    if (text === '') onAnswer();
    else if (/^-?\d+$/.test(text) && Number.isSafeInteger(Number(text))) onAnswer(Number(text));
  };
  return (
    <NumberField
      {...props}
      text={grouped ? formatGrouped(asText(value), locale) : asText(value)}
      onChangeText={type}
      onStep={onAnswer}
      onFocus={() => setFocused(true)}
      onBlur={() => setFocused(false)}
    />
  );
}

interface NumberEntryOptions {
  decimal: boolean;
  grouped?: boolean;
  onNumber: (value?: number) => void;
}

/** A number field that keeps half a number ("-", "1.") on screen until it is left. */
function useNumberEntry(
  { question, value, locale }: ControlProps,
  { decimal, grouped = false, onNumber }: NumberEntryOptions,
) {
  const [typed, setTyped] = useState<string>();
  const [focused, setFocused] = useState(false);
  const answer = grouped && !focused && !isEmpty(value) ? formatGrouped(asText(value), locale) : asText(value);
  return {
    text: typed ?? answer,
    onChangeText: (input: string) => {
      if (question.readOnly) return;
      const text = grouped ? withoutGrouping(foldDigits(input)) : foldDigits(input);
      if (input === '') {
        setTyped(undefined);
        onNumber();
      } else if ((decimal ? /^-?\d*(?:\.\d*)?$/ : /^-?\d*$/).test(text)) {
        setTyped(text);
        if (/\d/.test(text) && Number.isFinite(Number(text))) onNumber(Number(text));
      }
    },
    onStep: (next: number) => {
      setTyped(undefined);
      onNumber(next);
    },
    onFocus: () => setFocused(true),
    onBlur: () => {
      setTyped(undefined);
      setFocused(false);
    },
  };
}

export function DecimalControl(props: ControlProps) {
  const grouped = hasAppearance(props.question, 'thousands-sep');
  const entry = useNumberEntry(props, { decimal: true, grouped, onNumber: props.onAnswer });
  return <NumberField {...props} {...entry} decimal placeholder="0.0" />;
}

/**
 * Text that is an answer only when it is complete; until then it stands in the field and is reported. `completed` may
 * add what need not be typed.
 */
function useCheckedText(props: ControlProps, completed = (typed: string) => typed) {
  const { question, value, messages, onAnswer } = props;
  const [draft, setDraft] = useState('');
  const report = useDraftIssue(props);
  return {
    value: textAnswer(value) || draft,
    onChangeText: (typed: string) => {
      const text = completed(foldDigits(typed));
      const complete = text === '' || typeIsValid(question, text);
      const { name, dataType } = question;
      setDraft(complete ? '' : text);
      report(complete ? undefined : { question: name, code: 'type', message: messages.invalidType(name, dataType) });
      onAnswer(complete ? orNothing(text) : undefined);
    },
  };
}

/** The number pad of a phone has no colon. */
const withColon = (typed: string) => typed.replace(/^(\d{2})(\d{2})$/, '$1:$2');

export function TimeControl(props: ControlProps) {
  const { question, locale, issues } = props;
  return (
    <Field
      {...{ question, locale, issues, ...useCheckedText(props, withColon) }}
      type="time"
      inputMode="numeric"
      placeholder="HH:MM"
      style={styles.timeInput}
    />
  );
}

export function DateTimeControl(props: ControlProps) {
  const { question, locale, issues } = props;
  return (
    <Field
      {...{ question, locale, issues, ...useCheckedText(props) }}
      type="datetime-local"
      placeholder="YYYY-MM-DDTHH:MM"
      style={styles.dateTimeInput}
    />
  );
}

interface DeviceButtonProps {
  testID: string;
  /** Asks the device for the answer; nothing leaves the old one. */
  ask: () => Promise<string | null | undefined>;
  onAnswer: (answer: string) => void;
  children: ReactNode;
}

function DeviceButton({ testID, ask, onAnswer, children }: DeviceButtonProps) {
  const { Pressable, Text } = useHost();
  const { busy, press } = useDeviceAnswer(ask, onAnswer);
  return (
    <Pressable
      role="button"
      aria-busy={busy}
      aria-disabled={busy}
      disabled={busy}
      testID={testID}
      onPress={press}
      style={[styles.button, styles.buttonSecondary, busy && styles.buttonDisabled]}
    >
      <Text style={styles.buttonTextSecondary}>{children}</Text>
    </Pressable>
  );
}

/** Unlike the other controls' services, a form's own replace the host's altogether. */
const useFieldServices = ({ platform }: ControlProps): PlatformServices => {
  const host = useHost();
  return platform ?? host.platform ?? {};
};

export function BarcodeControl(props: ControlProps) {
  const { question, value, data, locale, messages, issues, onAnswer } = props;
  const { scanBarcode } = useFieldServices(props);
  return (
    <>
      <Field
        {...{ question, locale, issues }}
        value={textAnswer(value)}
        onChangeText={(text) => onAnswer(orNothing(text))}
      />
      {scanBarcode && !question.readOnly && (
        <DeviceButton
          testID={questionId(question.name, '-scan')}
          ask={() => scanBarcode(question, data)}
          onAnswer={onAnswer}
        >
          {messages.scanBarcode}
        </DeviceButton>
      )}
    </>
  );
}

export function GeoPointControl(props: ControlProps) {
  const { question, value, data, locale, messages, issues } = props;
  const { Text } = useHost();
  const { captureLocation } = useFieldServices(props);
  const entry = useCheckedText(props);
  const position = textAnswer(value);
  const [latitude = '', longitude = ''] = position.trim().split(/\s+/);
  return (
    <>
      {position !== '' && (
        <Text style={styles.hint} testID={questionId(question.name, '-value')}>
          {`${latitude}, ${longitude}`}
        </Text>
      )}
      <Field {...{ question, locale, issues, ...entry }} placeholder="latitude longitude" />
      {captureLocation && !question.readOnly && (
        <DeviceButton
          testID={questionId(question.name, '-capture')}
          ask={() => captureLocation(question, data)}
          onAnswer={entry.onChangeText}
        >
          {position === '' ? messages.getLocation : messages.updateLocation}
        </DeviceButton>
      )}
    </>
  );
}

/** One press target for each value of the range: a row of stars, or of numbers. */
function RangeChoices({ stars, ...props }: ControlProps & { stars: boolean }) {
  const { question, value, locale, issues, onAnswer } = props;
  const { View, Text } = useHost();
  const options = useMemo(() => rangeOptions(rangeParameters(question)), [question]);
  const readOnly = question.readOnly ?? false;
  const invalid = issues.length > 0;
  const filled = (option: number) => typeof value === 'number' && option <= value;
  return (
    <View role="radiogroup" aria-label={controlLabel(question, locale)} style={styles.choiceRow}>
      {options.map((option) => (
        <ChoiceCell
          key={option}
          role="radio"
          aria-label={String(option)}
          aria-checked={value === option}
          aria-invalid={invalid || undefined}
          disabled={readOnly}
          testID={questionId(question.name, `${stars ? '-star-' : '-choice-'}${option}`)}
          onPress={() => onAnswer(option)}
          style={
            stars
              ? [styles.star, invalid && styles.inputError]
              : [
                  styles.choice,
                  styles.choiceInline,
                  invalid && styles.inputError,
                  value === option && styles.choiceSelected,
                  readOnly && styles.inputReadOnly,
                ]
          }
        >
          {stars ? (
            <Text style={filled(option) ? styles.starFilled : styles.starEmpty}>{filled(option) ? '★' : '☆'}</Text>
          ) : (
            <Text style={styles.choiceText}>{option}</Text>
          )}
        </ChoiceCell>
      ))}
    </View>
  );
}

function RangeField(props: ControlProps) {
  const { start, end, step } = rangeParameters(props.question);
  const decimal = !Number.isInteger(step);
  const entry = useNumberEntry(props, { decimal, onNumber: props.onAnswer });
  const bounds = { min: Math.min(start, end), max: Math.max(start, end) };
  return <NumberField {...props} {...entry} decimal={decimal} bounds={bounds} stepSize={Math.abs(step)} />;
}

export function RangeControl(props: ControlProps) {
  const { question } = props;
  // A question for whole numbers may have a range with halves; those are no answers.
  const onAnswer = (value?: AnswerValue) => {
    if (value === undefined || typeIsValid(question, value)) props.onAnswer(value);
  };
  const stars = hasAppearance(question, 'rating');
  return stars || hasAppearance(question, 'picker') ? (
    <RangeChoices {...props} stars={stars} onAnswer={onAnswer} />
  ) : (
    <RangeField {...props} onAnswer={onAnswer} />
  );
}
