import { StyleSheet, View } from 'react-native';
import type { SelectedCause } from '../../coding/icd11/certificate';
import { Button, Card, CardTitle, font, gap, Label, Muted, uiRadius, useUi } from '../../kit/desk/formKit';
import { Icon, icons } from '../../kit/icons';
import { ClearButton } from '../certificate-form/controls';
import { SearchBox } from '../certificate-form/SearchBox';
import { AssociatedVaCodes } from '../reference/AssociatedVaCodes';
import { useVaDefinition, type VaDefinitionSource } from '../reference/useVaDefinition';
import { type QuickChoice, withTitle } from './results';

const CHOICE_NAMES: Record<string, string> = {
  doris: 'the DORIS result',
  step1: 'your Step 1 underlying cause',
  smartva: 'the SmartVA result',
};

export interface FinalCausePickerProps {
  api: VaDefinitionSource;
  label: string;
  value: SelectedCause | null;
  quick: readonly QuickChoice[];
  /** A picker is open. */
  searching: boolean;
  /** A quick choice is being confirmed. */
  choosing: boolean;
  onOpen: (query: string) => void;
  onQuick: (codes: string[]) => void;
  onDetails: (code: string) => void;
  onClear: () => void;
}

/** Where the coder confirms the underlying cause: nothing is chosen for them. */
export function FinalCausePicker(props: FinalCausePickerProps) {
  const { api, label, value, quick, searching, onOpen, onDetails, onClear } = props;
  const { t } = useUi();
  return (
    <Card>
      <CardTitle>{label}</CardTitle>
      {quick.map((choice) => (
        <QuickChoiceButton key={choice.key} choice={choice} {...props} />
      ))}
      <Muted>Or search ICD-11 for your own code</Muted>
      <SearchBox label={`${label} search`} iconLabel={`${label} open search`} suspended={searching} onOpen={onOpen} />
      {value && (
        <View
          testID="selected-cause-layout"
          style={[sheet.chosen, { backgroundColor: t.accent, borderColor: t.primary }]}
        >
          <View style={sheet.row}>
            <Label style={sheet.chosenText}>Your choice: {withTitle(value.code, value.title)}</Label>
            <InfoButton code={value.code} onPress={onDetails} />
            <ClearButton label={`Clear chosen cause ${value.code}`} size={36} onPress={onClear} />
          </View>
          <AssociatedVaCodes api={api} code={value.code} showDefinition attribution />
        </View>
      )}
    </Card>
  );
}

function QuickChoiceButton({
  api,
  choice,
  value,
  choosing,
  onOpen,
  onQuick,
  onDetails,
}: FinalCausePickerProps & { choice: QuickChoice }) {
  const [code = ''] = 'search' in choice ? [choice.search] : choice.codes;
  // Asked for before the choice: arriving after it, the definition would push the save button away under the finger.
  useVaDefinition(api, code);
  if ('search' in choice)
    return <Button variant="outline" label={choice.label} onPress={() => onOpen(choice.search)} style={sheet.choice} />;
  if (value?.code === code)
    return <Muted>{`Your choice matches ${CHOICE_NAMES[choice.key] ?? 'this suggestion'}.`}</Muted>;
  return (
    <View testID="quick-choice-row" style={sheet.row}>
      <Button
        variant="outline"
        label={choice.label}
        loading={choosing}
        onPress={() => onQuick(choice.codes)}
        style={[sheet.choice, sheet.grow]}
      />
      <InfoButton code={code} onPress={onDetails} />
    </View>
  );
}

export function InfoButton({ code, onPress }: { code: string; onPress: (code: string) => void }) {
  const { t } = useUi();
  return (
    <Button variant="outline" size="icon" label={`Details for ${code}`} onPress={() => onPress(code)}>
      <Icon name={icons.info} color={t.foreground} />
    </Button>
  );
}

const sheet = StyleSheet.create({
  row: { flexDirection: 'row', alignItems: 'center', gap: gap.sm },
  grow: { flex: 1 },
  choice: { paddingVertical: gap.sm },
  chosen: { gap: gap.sm, padding: gap.md, borderWidth: 1, borderRadius: uiRadius.md },
  chosenText: { flex: 1, fontSize: font.title, lineHeight: 22 },
});
