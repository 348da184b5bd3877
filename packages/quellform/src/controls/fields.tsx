/** The controls for what is typed as text: words, times, barcodes and positions. */
import { type ReactNode, useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from 'react';
import { NATIONAL_ID_FIELD } from '../engine/nationalId';
import { typeIsValid } from '../engine/rules';
import type { AnswerValue } from '../engine/types';
import type { PlatformServices } from '../platformServices';
import { controlStyles as styles } from '../theme/styles';
import { useDeviceAnswer } from './deviceAnswer';
import { useDraftIssue } from './draftIssue';
import { type ControlProps, useHost } from './host';
import { foldDigits, formatGrouped, withoutGrouping } from './numberText';
import { FocusRingInput, fieldState, questionId } from './parts';
import { pendingTextCommits } from './pendingAnswers';
import { controlLabel, hasAppearance, shownAnswer } from './questionReading';
import type { TextInputElementProps } from './types';

/**
 * Anything that is not a string, such as no answer or a number, reads as an empty field, so
 * callers can trim, split and compare without further checks.
 */
const textAnswer = (value: AnswerValue) => (typeof value === 'string' ? value : '');
/** An empty field is no answer. */
const orNothing = (text: string) => (text === '' ? undefined : text);

/**
 * The caller hands down `value` and gets typed text back through `onChangeText`; this component
 * keeps no text itself. Other input props pass through as they are.
 */
type FieldProps = Pick<ControlProps, 'question' | 'locale' | 'issues'> &
  TextInputElementProps & { value: string; onChangeText: (text: string) => void };

/** A question's text field; a read-only one takes no text. */
function Field({ question, locale, issues, onChangeText, style, ...input }: FieldProps) {
  // The order of the props below matters. `input` is spread after the label, state and test ID, so
  // a caller may override those, but before `onChangeText` and `style`, so the read-only guard and
  // the error styling stay in force.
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

/**
 * Shared by the plain and the national ID field. It stores no text, only whether the field has
 * focus, and returns the input props, the text to show, a filter for typed text, and `leave`. The
 * caller must run `leave` on blur: it is kept out of `field` so that a caller can join other work
 * to it, and without it `focused` would stay true and grouping would not come back.
 */
function useTextEntry({ question, value, locale }: ControlProps) {
  const [focused, setFocused] = useState(false);
  const multiline = hasAppearance(question, 'multiline');
  const numbers = hasAppearance(question, 'numbers');
  const text = shownAnswer(value);
  // A separator between typed digits would be taken for part of the answer.
  const grouped = hasAppearance(question, 'thousands-sep') && !multiline && !focused && GROUPABLE.test(text);
  // Masking is dropped for a multiline field, because React Native does not support secure entry
  // together with several lines.
  const field = {
    multiline,
    secureTextEntry: hasAppearance(question, 'masked') && !multiline,
    autoCapitalize: multiline ? 'sentences' : undefined,
    keyboardType: numbers ? 'number-pad' : undefined,
    inputMode: numbers ? 'numeric' : multiline ? 'text' : undefined,
    style: multiline && styles.narrativeInput,
    onFocus: () => setFocused(true),
  } satisfies TextInputElementProps;
  // With an English locale an answer of "1234567" shows as "1,234,567" once the field is left and
  // as "1234567" while it has focus. Text such as "12-34" passes `GROUPABLE` but is no number, so
  // `formatGrouped` gives it back ungrouped.
  return {
    field,
    shown: grouped ? formatGrouped(withoutGrouping(text), locale) : text,
    // Digits are folded before the filter runs, since the filter keeps ASCII digits and would
    // delete Indian ones. "१२a" becomes "12a" and then "12"; a typed comma goes too, so "1,234"
    // becomes "1234".
    clean: (typed: string) => (numbers ? foldDigits(typed).replace(/[^0-9.+-]/g, '') : typed),
    leave: () => setFocused(false),
  };
}

/**
 * Answers on each change of the text, and shows whatever answer comes back through `value`. Text
 * that the filter empties counts as no answer.
 */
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

/**
 * Typed text waiting to be committed, with what is needed to notice that the answer changed
 * meanwhile.
 */
interface HeldText {
  text: string;
  /** The answer when typing began. */
  base: AnswerValue;
}

/** Text that becomes the answer only when the field is left, or when somebody asks for it. */
function useHeldText({ value, onAnswer }: ControlProps) {
  // The same text is kept twice: the state makes the field render it, while the ref can be read at
  // once by handlers that run before the next render. `keep` must be the way to set them, or the
  // field and the commit could disagree.
  const [held, setHeld] = useState<HeldText>();
  const latest = useRef<HeldText>(undefined);
  const committed = useRef(false);
  const keep = (next: HeldText | undefined) => {
    latest.current = next;
    setHeld(next);
  };
  // Leaving a field can raise several events in a row, each calling this. The first clears the ref
  // before it answers, so the following ones find nothing and return; one entry gives one
  // `onAnswer`.
  const commit = () => {
    const typed = latest.current;
    if (!typed) return;
    committed.current = true;
    keep(undefined);
    onAnswer(orNothing(typed.text));
  };
  // Suppose the answer is "A" and the user types "B". If `value` turns into "C" without a commit,
  // "B" is dropped and "C" shows. After a commit the change of `value` is expected, so text typed
  // since then is kept and takes the new value as its base. That touches the ref alone, as the
  // visible text stays the same.
  const compare = useEffectEvent(() => {
    const typed = latest.current;
    // Typing may go on before the committed answer is rendered; only an answer from elsewhere replaces it.
    if (typed && committed.current) latest.current = { ...typed, base: value };
    else if (typed && typed.base !== value) keep(undefined);
    committed.current = false;
  });
  // Without a dependency list this runs after each render of the control, and before the browser
  // paints, so replaced text does not flash up first.
  useLayoutEffect(() => compare());
  // The effect below registers `flush` once, on mounting. The effect event lets that one function
  // reach the current `onAnswer` rather than the one from the first render.
  const commitNow = useEffectEvent(commit);
  // While mounted, the control can be asked through `pendingTextCommits` to hand over its text. On
  // unmounting it leaves that set and commits what is still held, so that text is not lost when
  // the question disappears without a blur.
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
    // The base is taken at the first change and carried through later ones. Reading `value` anew
    // each time would hide a change that came from elsewhere during typing.
    hold: (text: string) => keep({ text, base: latest.current ? latest.current.base : value }),
    commit,
  };
}

/** The engine shortens this answer at once, so it gets only the finished one. */
function NationalIdText(props: ControlProps) {
  const { question, locale, issues } = props;
  const { field, shown, clean, leave } = useTextEntry(props);
  // `text` is undefined when nothing is held. It is joined to `shown` with `??` below because an
  // emptied field holds "", which must show as empty and not bring the old answer back.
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

/**
 * The choice is made between two components rather than inside one, as the two call different
 * hooks and React needs the same hooks in the same order on each render.
 */
export function TextControl(props: ControlProps) {
  return props.question.name === NATIONAL_ID_FIELD ? <NationalIdText {...props} /> : <PlainText {...props} />;
}

/**
 * Text that is an answer only when it is complete; until then it stands in the field and is reported. `completed` may
 * add what need not be typed.
 */
function useCheckedText(props: ControlProps, completed = (typed: string) => typed) {
  // Incomplete text clears the answer and moves to `draft`; complete text clears the draft and
  // becomes the answer. The field shows the answer if there is one and the draft otherwise, so
  // half an entry stays visible although the question counts as unanswered.
  const { question, value, messages, onAnswer } = props;
  const [draft, setDraft] = useState('');
  const report = useDraftIssue(props);
  return {
    value: textAnswer(value) || draft,
    onChangeText: (typed: string) => {
      // Folding comes first because `\d` in `completed` matches ASCII digits alone. For a time,
      // "१२३०" becomes "1230" and then "12:30".
      const text = completed(foldDigits(typed));
      // Emptying the field counts as complete: it clears the draft, the report and the answer
      // instead of raising a type error.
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

/**
 * Four digits in a row get their colon here: "123" stays as typed, "1230" becomes "12:30". Text
 * that already has a colon does not match and passes unchanged.
 */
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

/**
 * Nothing is filled in for the user here, so the text has to be valid for the question's type
 * exactly as typed, apart from folded digits.
 */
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

/**
 * While `busy` is set the button is disabled, so a second press cannot start another request
 * beside the first.
 */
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
  // If a form's services hold just `scanBarcode`, then `captureLocation` is missing even where the
  // host has it. The empty object at the end lets callers destructure when neither gives any.
  const host = useHost();
  return platform ?? host.platform ?? {};
};

/**
 * Typed and scanned codes both go straight to `onAnswer` without a check of their form. The scan
 * button appears if there is a scanner and the question may be changed; typing works without one.
 */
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
  // The captured position is passed to this entry's `onChangeText`, just like typed text. A
  // position that does not fit the question's type therefore becomes a reported draft and not an
  // answer.
  const entry = useCheckedText(props);
  // Read from the answer and not from the draft, so the line above the field and the "update"
  // label appear once a position has been accepted.
  const position = textAnswer(value);
  // Splits at any run of white space and drops what follows the second part: "12.9 77.5 900 5" is
  // shown as "12.9, 77.5". The stored answer keeps all its parts.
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
