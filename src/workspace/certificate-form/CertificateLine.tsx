import { memo, useMemo } from 'react';
import { StyleSheet, View } from 'react-native';
import { conditionsOf, type DorisCertificate, type DorisLine } from '../../coding/icd11/certificate';
import type { ReportedAge } from '../../coding/icd11/certificateRules';
import { XMark } from '../../kit/choices';
import { Body, Button, Card, Chevron, gap, Label, uiRadius, useUi } from '../../kit/desk/formKit';
import { useStableCallback } from '../../lib/useStableCallback';
import {
  changeLine,
  insertLine,
  intervalOf,
  type LinePlace,
  lineKey,
  MAX_CONDITIONS,
  moveLine,
  removeCondition,
  removeLine,
  withInterval,
} from './certificateEdits';
import { ClearButton, type LineShade, lineShade, Warn } from './controls';
import { IntervalField } from './IntervalField';
import { SearchBox } from './SearchBox';

export const lineTitle = (place: LinePlace): string =>
  place === 'part2' ? 'Significant conditions contributing to death' : place === 0 ? 'Immediate cause' : 'Due to';

type EditCertificate = (change: (certificate: DorisCertificate) => DorisCertificate) => void;

export interface CertificateLineProps {
  place: LinePlace;
  line: DorisLine | undefined;
  age: ReportedAge | undefined;
  warning: string | undefined;
  /** A picker is open. */
  searching: boolean;
  isLast?: boolean | undefined;
  canAddBelow?: boolean | undefined;
  onSearch: (place: LinePlace, query: string) => void;
  onEdit: EditCertificate;
}

/** A line of Part I, or Part II: its conditions, and the interval that they share. */
export const CertificateLine = memo(function CertificateLine(props: CertificateLineProps) {
  const { place, line, age, warning, searching, isLast = false, canAddBelow, onSearch, onEdit } = props;
  const { t, phone } = useUi();
  const part2 = place === 'part2';
  const name = part2 ? 'Part II' : `Part I line ${place + 1}`;
  const shade = useMemo(() => lineShade(t, place === 'part2' ? 0 : place, place === 'part2'), [t, place]);
  const conditions = conditionsOf(line);
  const editLine = (change: (line: DorisLine) => DorisLine) =>
    onEdit((certificate) => changeLine(certificate, place, change));
  const onOpen = useStableCallback((query: string) => onSearch(place, query));
  const onRemoveCondition = useStableCallback((index: number) => editLine((line) => removeCondition(line, index)));

  return (
    <Card style={[sheet.card, { borderLeftColor: shade.bar }]}>
      <LineHeader
        place={place}
        name={name}
        shade={shade}
        isLast={isLast}
        hasConditions={conditions.length > 0}
        onEdit={onEdit}
      />
      {conditions.length > 0 && (
        <View style={sheet.chips}>
          {conditions.map(({ Code, Text }, index) => (
            <ConditionChip
              // biome-ignore lint/suspicious/noArrayIndexKey: a line may name a condition twice, and a chip has no state
              key={index}
              index={index}
              code={Code}
              title={Text}
              shade={shade}
              onRemove={onRemoveCondition}
            />
          ))}
        </View>
      )}
      <View style={phone ? { gap: gap.sm } : sheet.entry}>
        {conditions.length < MAX_CONDITIONS && (
          <SearchBox
            label={`Search ${name} condition`}
            iconLabel={`Open search ${name}`}
            suspended={searching}
            onCertificate
            onOpen={onOpen}
          />
        )}
        {conditions.length > 0 && (
          <IntervalField
            label="Onset to death"
            raw={intervalOf(line)}
            onChange={(interval) => editLine((line) => withInterval(line, interval))}
            inputLabel={`${name} interval`}
            unitLabel={`${name} interval unit`}
            placeholder="Interval"
            unitPlaceholder="Units"
            age={age}
            keepAs={line && lineKey(line)}
          />
        )}
      </View>
      <Warn id={part2 ? 'Part2' : `Part1.${place}`} text={warning} />
      {canAddBelow && !part2 && (
        <Button
          variant="outline"
          size="sm"
          label="+ Add line"
          accessibilityLabel={`Add line below line ${place + 1}`}
          onPress={() => onEdit((certificate) => insertLine(certificate, place + 1))}
          style={sheet.add}
        />
      )}
    </Card>
  );
});

interface LineHeaderProps extends Pick<CertificateLineProps, 'place' | 'onEdit'> {
  name: string;
  shade: LineShade;
  isLast: boolean;
  hasConditions: boolean;
}

const LineHeader = memo(function LineHeader({ place, name, shade, isLast, hasConditions, onEdit }: LineHeaderProps) {
  const { t } = useUi();
  const part2 = place === 'part2';
  const letter = part2 ? '' : String.fromCharCode(65 + place);
  const move = (from: number, direction: 'up' | 'down', disabled: boolean) => (
    <Button
      variant="ghost"
      size="icon"
      label={`Move ${name} ${direction}`}
      disabled={disabled}
      onPress={() => onEdit((certificate) => moveLine(certificate, from, direction === 'up' ? -1 : 1))}
    >
      <Chevron direction={direction} size={20} />
    </Button>
  );
  return (
    <View style={sheet.header}>
      {!part2 && (
        <View
          accessible
          accessibilityRole="image"
          accessibilityLabel={`Line ${letter}`}
          style={[sheet.letter, { backgroundColor: shade.chipBg }]}
        >
          <Label style={{ color: shade.chipText }}>{letter}</Label>
        </View>
      )}
      <Label style={sheet.title}>{lineTitle(place)}</Label>
      {!part2 && move(place, 'up', place === 0)}
      {!part2 && move(place, 'down', isLast)}
      {(!part2 || hasConditions) && (
        <Button
          variant="ghost"
          size="icon"
          label={`Remove ${name}`}
          disabled={place === 0}
          onPress={() => onEdit((certificate) => removeLine(certificate, place))}
        >
          <XMark color={t.destructiveText} size={18} />
        </Button>
      )}
    </View>
  );
});

interface ConditionChipProps {
  index: number;
  code: string | undefined;
  title: string | undefined;
  shade: LineShade;
  onRemove: (index: number) => void;
}

const ConditionChip = memo(function ConditionChip({ index, code, title = '', shade, onRemove }: ConditionChipProps) {
  const text = { color: shade.chipText };
  return (
    <View style={[sheet.chip, { backgroundColor: shade.tint, borderColor: shade.chipBg }]}>
      <Body style={[sheet.chipText, text]}>
        {code ? <Label style={text}>{`${code} — `}</Label> : null}
        {title}
      </Body>
      <ClearButton label={`Remove ${code || title}`} size={36} onPress={() => onRemove(index)} />
    </View>
  );
});

const sheet = StyleSheet.create({
  card: { borderLeftWidth: 4, padding: gap.md, paddingTop: gap.xs, gap: gap.sm },
  header: { flexDirection: 'row', alignItems: 'center', minHeight: 40, marginRight: -gap.sm },
  letter: {
    width: 28,
    height: 28,
    marginRight: gap.sm,
    borderRadius: uiRadius.full,
    alignItems: 'center',
    justifyContent: 'center',
  },
  title: { flex: 1 },
  chips: { flexDirection: 'row', flexWrap: 'wrap', gap: gap.sm },
  chip: {
    flexDirection: 'row',
    alignItems: 'center',
    maxWidth: '100%',
    paddingLeft: gap.md,
    borderWidth: 1,
    borderRadius: uiRadius.lg,
  },
  chipText: { flexShrink: 1, paddingVertical: 6 },
  entry: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'flex-start', columnGap: gap.lg, rowGap: gap.sm },
  add: { alignSelf: 'flex-start' },
});
