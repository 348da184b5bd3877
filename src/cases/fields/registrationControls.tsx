/** The controls of the registration forms. What is typed goes through the questionnaire's controls, so that both feel alike. */
import { type QuestionControlProps, type QuestionRecord, WhoVaQuestionControls } from '@corvelle/quellform/native';
import {
  ENGLISH_UI_MESSAGE_TEMPLATES,
  resolveUiMessages,
  WHO_VA_BUILT_IN_UI_TRANSLATIONS,
} from '@corvelle/quellform/surface';
import { useMemo } from 'react';
import { View } from 'react-native';
import { useAppState } from '../../app-state/appState';
import { platformServices } from '../../kit/phone/datePicker';
import { ChoiceRow, SegmentedControl } from '../../kit/phone/phoneControls';
import { SeparatedRows } from '../../kit/phone/phoneLists';
import { controls } from '../../kit/theme/theme';
import { t } from '../../language/i18n';
import { useStableCallback } from '../../lib/useStableCallback';
import { formUiTranslations, useFormPackRevision } from '../../server/uiPacks';
import { MAX_REGISTRATION_AGE } from '../../store/cases/registrationRules';
import type { RegistrationFieldName } from '../registration/registrationFields';
import { MultilineInput } from './phoneFields';

/** More options than these stand under each other. */
const MAX_SEGMENTS = 3;

/**
 * A choice among fixed options. The empty value can come in, for nothing chosen, but is not handed
 * out through onChange.
 */
export interface ChoiceListProps<Value extends string> {
  options: readonly { value: Value; label: string }[];
  /** Empty while nothing is chosen. */
  value: Value | '';
  onChange: (value: Value) => void;
  disabled?: boolean | undefined;
  accessibilityLabel: string;
}

export function ChoiceList<Value extends string>(props: ChoiceListProps<Value>) {
  const { options, value, onChange, disabled = false, accessibilityLabel } = props;
  // Up to three options stand side by side, a fourth turns them into a list. The segmented control
  // works with the empty value too, so an empty choice is dropped before it reaches onChange.
  if (options.length <= MAX_SEGMENTS)
    return <SegmentedControl<Value | ''> {...props} onChange={(next) => next && onChange(next)} />;
  return (
    // Out to the edges of the card, as rows are everywhere.
    <View
      accessibilityRole="radiogroup"
      accessibilityLabel={accessibilityLabel}
      style={{ marginHorizontal: -controls.cardPadding }}
    >
      <SeparatedRows choice>
        {options.map((option) => (
          <ChoiceRow
            key={option.value}
            label={option.label}
            selected={option.value === value}
            disabled={disabled}
            onPress={() => onChange(option.value)}
          />
        ))}
      </SeparatedRows>
    </View>
  );
}

type ControlKind = 'date' | 'integer' | 'text';

/**
 * Fields that are not named here are drawn as text.
 */
const CONTROLS: Partial<Record<RegistrationFieldName, ControlKind>> = {
  date_of_death: 'date',
  date_of_birth: 'date',
  date_of_birth_partial: 'date',
  age_years: 'integer',
};
/**
 * The questionnaire's name for the data of each control; an integer is called a number there.
 */
const DATA_TYPES = { date: 'date', integer: 'number', text: 'string' } as const;
const REQUIRED: readonly RegistrationFieldName[] = ['deceased_name', 'date_of_death'];

/**
 * The form owns value and issue. The control reports changes of either and shows what it is given
 * back.
 */
export interface NativeRegistrationFieldControlProps {
  field: RegistrationFieldName;
  label: string;
  value: string;
  onChange: (value: string) => void;
  /** Text key of what is wrong with the value. */
  issue?: string | undefined;
  onIssue: (issue?: string) => void;
  appearance?: 'exact' | 'month-year' | 'year' | 'multiline' | 'numbers' | undefined;
  disabled?: boolean | undefined;
}

/**
 * Dresses one registration field as a question and hands it to the matching questionnaire control.
 * Answers come back through take, which cuts them to what the form stores and judges ages;
 * unfinished dates come back through reportDraft. Multiline text takes a shorter way and does not
 * become a question.
 */
export function NativeRegistrationFieldControl({
  field,
  label,
  value,
  onChange,
  issue,
  onIssue,
  appearance = 'exact',
  disabled = false,
}: NativeRegistrationFieldControlProps) {
  const { uiLocale } = useAppState();
  // The memo below does not read this number. It is there as a dependency, so that the messages
  // are resolved again when it changes.
  const packRevision = useFormPackRevision();
  // biome-ignore lint/correctness/useExhaustiveDependencies: the texts change with the packs
  const messages = useMemo(
    () =>
      resolveUiMessages(uiLocale, formUiTranslations(WHO_VA_BUILT_IN_UI_TRANSLATIONS, ENGLISH_UI_MESSAGE_TEMPLATES)),
    [uiLocale, packRevision],
  );
  // A date that is still being typed has no answer yet, so its trouble arrives here. A problem
  // becomes errDate; a draft without one clears the issue.
  const reportDraft = useStableCallback<Parameters<NonNullable<QuestionControlProps['onDraftIssue']>>, void>(
    (_question, problem) => onIssue(problem && 'errDate'),
  );

  // This return must stay below the hooks, or a change of appearance would change their order.
  if (appearance === 'multiline') {
    const type = (text: string) => {
      onChange(text);
      onIssue();
    };
    return <MultilineInput edge label={label} value={value} disabled={disabled} onChange={type} />;
  }

  const control = CONTROLS[field] ?? 'text';
  // The control expects a full question record, so the parts that a registration field lacks are
  // left empty. An appearance of exact is left out altogether.
  const question: QuestionRecord = {
    name: field,
    order: 0,
    sourceRow: 0,
    sourceType: 'tamsel-registration',
    dataType: DATA_TYPES[control],
    control,
    label: { en: label },
    hint: {},
    guidance: {},
    required: REQUIRED.includes(field),
    readOnly: disabled,
    constraintMessage: {},
    sectionPath: [],
    ...(appearance !== 'exact' && { appearance }),
  };
  // A partial birth date is stored short and filled up for the control: 1950 becomes 1950-01-01
  // with the year appearance, and 1950-06 becomes 1950-06-01 with month-year.
  const isPartial = field === 'date_of_birth_partial';
  // The date control knows whole dates only.
  const answer = isPartial ? `${value}${appearance === 'year' ? '-01-01' : '-01'}` : value;

  // Receives every answer of the three controls. A cleared answer, null or undefined, is stored as
  // an empty text.
  function take(next: unknown): void {
    const text = String(next ?? '');
    // Undoes the filling: 1951-06-01 is stored as 1951-06 for month-year and as 1951 for year. The
    // value is passed on before it is judged, so a wrong age stays visible.
    onChange(isPartial ? text.slice(0, appearance === 'month-year' ? 7 : 4) : text);
    // The range is tested as a whole and then negated, so that text which is no number is wrong
    // too: NaN fails both comparisons. Empty text is let through first, since Number would read it
    // as 0.
    const isWrongAge =
      control === 'integer' && text !== '' && !(Number(text) >= 0 && Number(text) <= MAX_REGISTRATION_AGE);
    onIssue(isWrongAge ? 'errAge' : undefined);
  }

  // An empty value must become undefined before anything else: a number would turn it into 0, and
  // a partial date into a bare -01-01.
  const props: QuestionControlProps = {
    question,
    value: value === '' ? undefined : control === 'integer' ? Number(value) : answer,
    data: {},
    locale: uiLocale,
    messages,
    issues: issue ? [{ question: field, code: 'constraint', message: t(issue) }] : [],
    onAnswer: take,
  };
  // Only the date control gets the platform's services and reports drafts.
  if (control === 'integer') return <WhoVaQuestionControls.Integer {...props} />;
  if (control === 'text') return <WhoVaQuestionControls.Text {...props} />;
  return <WhoVaQuestionControls.Date {...props} platform={platformServices} onDraftIssue={reportDraft} />;
}
