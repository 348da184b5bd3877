/** What the form has to say about an answer: a correction, a doubt, or where the answer came from. */

import { formStyles as styles } from '../../theme/styles';
import { useElements } from '../elements';
import { type Assist, type AssistAction, NARRATIVE } from './assistRules';

interface AssistRowsProps {
  assist: Assist | undefined;
  name: string;
  onAssist: (action: AssistAction, name: string) => void;
}

export function AssistRows({ assist, name, onAssist }: AssistRowsProps) {
  const { View, Text, Pressable } = useElements();
  if (!assist) return null;
  const { fix, confirm, hint } = assist;
  const button = (label: string, action: AssistAction, part: string) => (
    <Pressable
      role="button"
      testID={`assist-${part}-${name}`}
      onPress={() => onAssist(action, name)}
      style={styles.assistButton}
    >
      <Text style={styles.assistButtonText}>{label}</Text>
    </Pressable>
  );
  return (
    <>
      {fix && (
        <View testID={`assist-fix-${name}`} style={styles.assistBox}>
          <Text style={styles.assistText}>{fix.text}</Text>
          <View style={styles.assistButtons}>{button(fix.action, 'fix', 'fix-action')}</View>
        </View>
      )}
      {confirm && (
        <View testID={`assist-confirm-${name}`} style={styles.assistBox}>
          <Text aria-live="polite" style={styles.assistText}>
            {confirm.text}
          </Text>
          <View style={styles.assistButtons}>
            {button(confirm.keep, 'keep', 'keep')}
            {button(confirm.use, 'use', 'use')}
          </View>
        </View>
      )}
      {hint !== undefined && (
        <Text testID={`assist-hint-${name}`} style={styles.assistHint}>
          {hint}
        </Text>
      )}
    </>
  );
}

export function NarrativeTip({ name, text }: { name: string; text: string }) {
  const { Text } = useElements();
  if (name !== NARRATIVE) return null;
  return (
    <Text testID="narrative-voice-tip" style={styles.hint}>
      {text}
    </Text>
  );
}
