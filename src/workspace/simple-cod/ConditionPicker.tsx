import { useState } from 'react';
import { Text, View } from 'react-native';
import { RemovableChip } from '../../kit/choices';
import { resultKeys, resultStop } from '../../kit/desk/arrowKeys';
import { CardInput } from '../../kit/phone/CardInput';
import { Button, FieldHint } from '../../kit/phone/phoneControls';
import { useUiStyles } from '../../kit/phone/ui';
import { spacing } from '../../kit/theme/theme';
import { ResultLine } from './parts';

export interface ConditionPickerProps {
  label: string;
  hint: string;
  options: readonly string[];
  selected: readonly string[];
  onChange: (selected: string[]) => void;
  search: string;
  onSearch: (text: string) => void;
}

/** Any number of conditions from the project's fixed list. */
export function ConditionPicker(props: ConditionPickerProps) {
  const { label, hint, options, selected, onChange, search, onSearch } = props;
  const styles = useUiStyles();
  const [open, setOpen] = useState(false);
  if (options.length === 0) return null;
  const wanted = search.trim().toLowerCase();
  const left = options.filter((option) => !selected.includes(option) && option.toLowerCase().includes(wanted));
  return (
    <View {...resultKeys} style={{ gap: spacing.xs }}>
      <Text style={styles.fieldLabel}>{label}</Text>
      <FieldHint>{hint}</FieldHint>
      {selected.length > 0 && (
        <View style={styles.row}>
          {selected.map((condition) => (
            <RemovableChip
              key={condition}
              label={condition}
              removeLabel={`Remove ${condition}`}
              testID={`other-condition-remove-${condition}`}
              onRemove={() => onChange(selected.filter((other) => other !== condition))}
            />
          ))}
        </View>
      )}
      <CardInput
        {...resultStop}
        accessibilityLabel={label}
        placeholder="Search conditions"
        value={search}
        onFocus={() => setOpen(true)}
        onChangeText={(text) => {
          onSearch(text);
          setOpen(true);
        }}
      />
      {open && (
        <>
          <View>
            {left.map((option) => (
              <ResultLine
                key={option}
                text={option}
                accessibilityLabel={`Add ${option}`}
                testID={`other-condition-option-${option}`}
                onPress={() => onChange([...selected, option])}
              />
            ))}
          </View>
          {left.length === 0 && <FieldHint>No results found</FieldHint>}
          <Button
            kind="secondary"
            size="sm"
            label="Done"
            onPress={() => {
              setOpen(false);
              onSearch('');
            }}
            style={{ alignSelf: 'flex-start' }}
          />
        </>
      )}
    </View>
  );
}
