/** The controls for choices: one of a list, several of a list, the language of the interview, and a confirmation. */
import { type ReactElement, type ReactNode, useMemo, useState } from 'react';
import type { StyleProp } from 'react-native';
import { localeForm } from '../engine/translations';
import type { ChoiceRecord } from '../engine/types';
import { plainText } from '../form/richText';
import { controlStyles as styles } from '../theme/styles';
import { useFormTheme } from '../theme/theme';
import type { RoleStyle } from '../theme/themeBridge';
import { type ColumnLayout, columnLayout, gridOf, suitsGrid } from './choiceLayout';
import { type ControlProps, useHost } from './host';
import { ChoiceCell, ChoiceIndicator, ChoiceLabel, FocusRingInput, fieldState, groupName, questionId } from './parts';
import { appearanceTokens, choiceText, controlLabel } from './questionReading';

type CellStyle = StyleProp<RoleStyle>;

/**
 * Packed cells are as wide as their text, up to the whole row. Responsive cells start from a basis
 * of 150 and grow to fill the row. Fixed ones fill the frame that columnStyle gives them, and drop
 * their own margin because that frame already holds the gap.
 */
const inlineCellStyle = (layout: ColumnLayout): CellStyle => {
  if (layout.mode === 'pack') return [styles.choiceInline, styles.choicePacked, { maxWidth: '100%' }];
  if (layout.mode === 'responsive') return [styles.choiceInline, { flexGrow: 1, flexBasis: 150 }];
  return [styles.choiceInline, { flex: 1, marginRight: 0 }];
};

/** The frame of a cell in a row of so many; the gap between cells lies inside it, so that the row never breaks early. */
const columnStyle = (count: number) => ({
  flexDirection: 'row' as const,
  width: `${Math.floor(10_000 / count) / 100}%` as const,
  paddingRight: 7,
});

/**
 * What the hook hands to ChoiceList: the choices to draw, how to style them, and the function that
 * arranges the finished cells.
 */
interface ChoicePresentation {
  /** The choices that the search leaves. */
  choices: readonly ChoiceRecord[];
  cellStyle: CellStyle;
  textStyle: CellStyle;
  inline: boolean;
  /**
   * False when the question asks for no search, which React draws as nothing.
   */
  searchNode: ReactNode;
  /**
   * Every cell needs a key, because the frames and separators put around the cells take their own
   * keys from it.
   */
  wrap: (cells: ReactElement[]) => ReactNode;
}

type PresentationProps = Pick<ControlProps, 'question' | 'locale' | 'choiceColumns' | 'choiceWidth' | 'showEnglish'>;

/**
 * Settles how the choices stand, in this order: a measured grid where one fits, then the likert or
 * columns appearance, then a plain stack. The search text and the measured width are its state, so
 * typing or resizing draws the calling list again.
 */
function useChoicePresentation({
  question,
  locale,
  choiceColumns = 1,
  choiceWidth = 0,
  showEnglish = false,
}: PresentationProps): ChoicePresentation {
  const { View } = useHost();
  const theme = useFormTheme();
  const [search, setSearch] = useState('');
  const [ownWidth, setOwnWidth] = useState(0);
  // A width given by the caller wins over the measured one. While both are 0 no grid is worked
  // out, so the first drawing is stacked.
  const width = choiceWidth || ownWidth;
  const tokens = appearanceTokens(question.appearance);
  const searchable = tokens.includes('search');
  const likert = tokens.includes('likert');
  const layout = columnLayout(question);
  const inline = layout !== undefined || likert;

  // Labels are worked out for all choices in the interview's locale, before any search, and kept
  // until the question or the locale changes.
  const all = useMemo(
    () => (question.choices ?? []).map((choice) => ({ choice, label: choiceText(choice, locale) })),
    [question, locale],
  );
  const sought = searchable ? search.trim().toLowerCase() : '';
  // A blank search is trimmed down to nothing, which every label contains, so all choices stay.
  const choices = all.filter(({ label }) => label.toLowerCase().includes(sought)).map(({ choice }) => choice);

  const labels = all.map(({ label }) => label);
  // A grid is tried only where the question asks for no arrangement or search of its own, the
  // caller allows more than one column, and there are two to six labels of at most 24 characters.
  // The English lines do not count towards that limit; they only widen the cells.
  const measured = !inline && !searchable && choiceColumns > 1 && suitsGrid(labels);
  // The English line below a label needs its room, too.
  const lines = showEnglish ? all.map(({ choice, label }) => `${label} ${plainText(choice.label.en)}`) : labels;
  // For "Yes" and "No" in a width of 343 with two columns allowed, the longest word needs 58 + 27
  // = 85, so the least width of 96 applies. Each cell gets (343 - 8) / 2 = 167.5, rounded down to
  // 167.
  const grid =
    measured && width > 0 && gridOf(lines, { width, mostColumns: choiceColumns, fontScale: theme?.fontScale });
  // A grid of one column is drawn as the ordinary stack, with its separators and grouped cells.
  const inGrid = grid && grid.columns > 1;

  // The likert style comes before any columns layout, so a question that asks for both is drawn as
  // likert.
  const arrangement = () => {
    if (inGrid) return [styles.choiceCell, { width: grid.cellWidth }];
    if (likert) return styles.choiceLikert;
    return layout ? inlineCellStyle(layout) : styles.choiceGrouped;
  };

  // Under a theme the cells share one frame with a separator before each but the first, so three
  // cells give five children. No cells, as after a search without a match, give no empty frame.
  // Without a theme the cells are returned as they are.
  const stack = (cells: ReactElement[]) =>
    theme && cells.length > 0 ? (
      <View
        style={[styles.choiceGroup, question.readOnly && styles.inputReadOnly]}
        testID={questionId(question.name, '-choice-group')}
      >
        {cells.flatMap((cell, index) =>
          index === 0 ? [cell] : [<View key={`before ${cell.key}`} style={styles.choiceSeparator} />, cell],
        )}
      </View>
    ) : (
      cells
    );

  // The outer View is there with or without columns, because its layout event is what reports a
  // new width: a list that fell back to a stack can return to columns when it gets wider. With a
  // width from the caller nothing is measured.
  const wrap = (cells: ReactElement[]) => {
    if (measured) {
      return (
        <View
          testID={questionId(question.name, '-choices')}
          onLayout={choiceWidth ? undefined : ({ nativeEvent }) => setOwnWidth(nativeEvent.layout.width)}
          {...(inGrid && { dataSet: { columns: grid.columns } })}
          style={inGrid && styles.choiceGrid}
        >
          {inGrid ? cells : stack(cells)}
        </View>
      );
    }
    // In a fixed layout each cell gets a frame of an equal share, rounded down to hundredths:
    // three columns give 33.33%, so that together they never exceed the row.
    if (!inline) return stack(cells);
    return (
      <View style={styles.choiceRow}>
        {layout?.mode === 'fixed' && !likert
          ? cells.map((cell) => (
              <View key={cell.key} style={columnStyle(layout.count)}>
                {cell}
              </View>
            ))
          : cells}
      </View>
    );
  };

  // The style for "no-buttons" comes last so that it overrides the arrangement before it.
  return {
    choices,
    cellStyle: [arrangement(), tokens.includes('no-buttons') && styles.choiceBare],
    textStyle: [styles.choiceText, inline ? { flexShrink: 1 } : styles.choiceTextFill],
    inline,
    searchNode: searchable && (
      <FocusRingInput
        aria-label={`${controlLabel(question, locale)} search`}
        value={search}
        onChangeText={setSearch}
        style={[styles.input, styles.searchInput]}
        testID={questionId(question.name, '-search')}
      />
    ),
    wrap,
  };
}

interface ChoiceListProps extends ControlProps {
  kind: 'radio' | 'checkbox';
  /**
   * The values that count as chosen. They are only compared with the choices, so a value that
   * matches none of them marks nothing.
   */
  chosen: readonly unknown[];
  /**
   * Gets the pressed value alone; the caller turns it into the whole answer.
   */
  onChoose: (value: string) => void;
}

/**
 * Draws radios and checkboxes alike and keeps no answer of its own: what is chosen comes in
 * through chosen, and a press goes out through onChoose.
 */
function ChoiceList({ kind, chosen, onChoose, ...props }: ChoiceListProps) {
  const { question, locale, issues, showEnglish } = props;
  const { View, Text } = useHost();
  const { choices, cellStyle, textStyle, searchNode, wrap } = useChoicePresentation(props);
  const readOnly = question.readOnly ?? false;
  const invalid = issues.length > 0;
  const cells = choices.map((choice) => {
    // The comparison is strict, so a number 1 in the answer does not select the choice "1".
    const selected = chosen.includes(choice.value);
    return (
      <ChoiceCell
        key={choice.value}
        role={kind}
        aria-checked={selected}
        aria-invalid={invalid || undefined}
        disabled={readOnly}
        testID={questionId(question.name, `-choice-${choice.value}`)}
        onPress={() => onChoose(choice.value)}
        style={[
          styles.choice,
          cellStyle,
          invalid && styles.inputError,
          selected && styles.choiceSelected,
          readOnly && styles.inputReadOnly,
        ]}
      >
        <ChoiceIndicator kind={kind} selected={selected} />
        <Text style={[textStyle, selected && styles.choiceTextSelected]}>
          <ChoiceLabel choice={choice} locale={locale} showEnglish={showEnglish} />
        </Text>
      </ChoiceCell>
    );
  });
  // The search field stands outside the wrapped cells, so it remains when no choice matches and
  // the search can be changed.
  return (
    <View role={kind === 'radio' ? 'radiogroup' : 'group'} {...groupName(controlLabel(question, locale))}>
      {searchNode}
      {wrap(cells)}
    </View>
  );
}

export function SingleChoiceControl(props: ControlProps) {
  // The name of the question alone decides this. Such a question gets the searchable list, which
  // does not read the appearance.
  if (props.question.name === 'language') return <SearchableSingleChoice {...props} />;
  // A single answer is passed as a list of one; an unanswered question then matches no choice.
  return <ChoiceList {...props} kind="radio" chosen={[props.value]} onChoose={props.onAnswer} />;
}

export function MultipleChoiceControl(props: ControlProps) {
  // An answer that is not a list counts as nothing ticked, and the first tick replaces it.
  const ticked = Array.isArray(props.value) ? props.value : [];
  // A new tick goes to the end, so the answer keeps the order of ticking. Each change makes a new
  // list and leaves the given one untouched; removing the last entry answers an empty list, not
  // undefined.
  const toggle = (value: string) =>
    props.onAnswer(ticked.includes(value) ? ticked.filter((entry) => entry !== value) : [...ticked, value]);
  return <ChoiceList {...props} kind="checkbox" chosen={ticked} onChoose={toggle} />;
}

/** A language by its English name and by its own: "Hindi (हिन्दी)". */
export const languageChoiceLabel = ({ value, label }: ChoiceRecord): string => {
  // A choice without an English label is called by its value.
  const english = plainText(label.en) || value;
  // For "pa-in" the label under "pa-in" is tried first, then the one under "pa", then the English
  // name.
  const own = plainText(label[value]) || plainText(label[value.split('-')[0] ?? '']) || english;
  return `${english} (${own})`;
};

/**
 * Lowers text by the rules of the interview's language, since these differ: Turkish turns "I" into
 * a dotless letter. A malformed language tag makes the platform call throw, and the general rules
 * are used instead.
 */
const lowerCase = (text: string, locale: string) => {
  try {
    return text.toLocaleLowerCase(localeForm(locale));
  } catch {
    return text.toLowerCase();
  }
};

/**
 * The field holds only the search, never the answer; the answer shows as the selected option in
 * the list below it.
 */
function SearchableSingleChoice({ question, value, locale, issues, onAnswer }: ControlProps) {
  const { View, Text } = useHost();
  const [search, setSearch] = useState('');
  const readOnly = question.readOnly ?? false;
  const invalid = issues.length > 0;
  const listId = questionId(question.name, '-options');
  const options = useMemo(() => {
    const sought = lowerCase(search.trim(), locale);
    // An option is found by its value, its English name or its own name. The line break between
    // value and label keeps a one-line search from matching across the two.
    return (question.choices ?? [])
      .map((choice) => ({ value: choice.value, label: languageChoiceLabel(choice) }))
      .filter((option) => lowerCase(`${option.value}\n${option.label}`, locale).includes(sought));
  }, [question, locale, search]);
  // The list is always open, so the field declares itself expanded without a condition.
  return (
    <>
      <FocusRingInput
        role="combobox"
        aria-label={controlLabel(question, locale)}
        aria-expanded
        aria-controls={listId}
        {...fieldState(readOnly, invalid)}
        autoCorrect={false}
        placeholder="Search language"
        value={search}
        onChangeText={setSearch}
        style={[styles.input, invalid && styles.inputError, readOnly && styles.inputReadOnly]}
        testID={questionId(question.name)}
      />
      <View
        id={listId}
        {...({ role: 'listbox' } as object)}
        {...groupName(controlLabel(question, locale))}
        style={styles.dropdownList}
      >
        {options.map((option) => {
          const selected = value === option.value;
          return (
            <ChoiceCell
              key={option.value}
              role="option"
              aria-selected={selected}
              disabled={readOnly}
              testID={questionId(question.name, `-choice-${option.value}`)}
              onPress={() => {
                onAnswer(option.value);
                // Clearing the search after the answer brings back the full list with the chosen
                // language marked in it.
                setSearch('');
              }}
              style={[
                styles.choice,
                invalid && styles.inputError,
                selected && styles.choiceSelected,
                readOnly && styles.inputReadOnly,
              ]}
            >
              <ChoiceIndicator kind="radio" selected={selected} />
              <Text style={[styles.choiceText, styles.choiceTextFill, selected && styles.choiceTextSelected]}>
                {option.label}
              </Text>
            </ChoiceCell>
          );
        })}
      </View>
    </>
  );
}

const confirmButton = { minHeight: 48, flexDirection: 'row', gap: 8 } as const;

/**
 * The only answer this can give is true. Pressing it again repeats that answer, so there is no way
 * back to unconfirmed from here.
 */
export function ConfirmControl(props: ControlProps) {
  const { question, value, messages, issues, onAnswer } = props;
  const { Pressable, Text } = useHost();
  const readOnly = question.readOnly ?? false;
  const invalid = issues.length > 0;
  // Only the boolean true counts; false, undefined and the text "true" all show the button as not
  // yet confirmed.
  const confirmed = value === true;
  return (
    <Pressable
      role="button"
      aria-disabled={readOnly}
      aria-invalid={invalid || undefined}
      disabled={readOnly}
      testID={questionId(question.name)}
      onPress={() => onAnswer(true)}
      style={[
        styles.button,
        confirmButton,
        invalid && styles.buttonError,
        confirmed && styles.choiceSelected,
        readOnly && styles.buttonDisabled,
      ]}
    >
      {confirmed && <ChoiceIndicator kind="checkbox" selected />}
      <Text style={confirmed ? [styles.choiceText, styles.choiceTextSelected] : styles.buttonText}>
        {confirmed ? messages.confirmed : messages.confirm}
      </Text>
    </Pressable>
  );
}
