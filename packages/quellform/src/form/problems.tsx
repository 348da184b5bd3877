/** The list of everything that still needs fixing, each with the way to its question. */
import { memo } from 'react';
import type { StyleProp, ViewStyle } from 'react-native';
import type { UiMessages } from '../engine/messages';
import { problemsStyles as styles } from '../theme/styles';
import { Dialog } from './dialog';
import { useElements } from './elements';
import type { ProblemRow } from './problemRows';
import { fieldScrolling } from './scrolling';
import type { SafeInsets } from './types';

const PANEL_PADDING = 12;

interface ProblemsDialogProps {
  rows: readonly ProblemRow[];
  open: boolean;
  onClose: () => void;
  onGo: (question: string) => void;
  messages: UiMessages;
  portalThemeStyle?: StyleProp<ViewStyle>;
  safeInsets?: SafeInsets | undefined;
}

function Problem({ row, messages, onGo }: { row: ProblemRow } & Pick<ProblemsDialogProps, 'messages' | 'onGo'>) {
  const { View, Text, Pressable } = useElements();
  const { name, section, question, reason } = row;
  return (
    <View testID={`problem-${name ?? 'general'}`} style={styles.row}>
      <View style={styles.rowText}>
        <Text style={styles.where}>{section === '' ? question : `${section} › ${question}`}</Text>
        <Text style={styles.reason}>{reason}</Text>
      </View>
      {name !== undefined && (
        <Pressable
          role="button"
          aria-label={`${messages.problemGo}: ${question}`}
          testID={`problem-go-${name}`}
          onPress={() => onGo(name)}
          style={styles.go}
        >
          <Text style={styles.goText}>{messages.problemGo}</Text>
        </Pressable>
      )}
    </View>
  );
}

export const ProblemsDialog = memo(function ProblemsDialog({
  rows,
  open,
  onClose,
  onGo,
  messages,
  portalThemeStyle,
  safeInsets,
}: ProblemsDialogProps) {
  const { Text, ScrollView } = useElements();
  if (!open) return null;
  return (
    <Dialog
      id="problems-dialog"
      part="problems"
      title={`${messages.problemsTitle} (${rows.length})`}
      name={messages.problemsTitle}
      closeLabel={messages.close}
      onClose={onClose}
      look={{ ...styles, panel: [styles.panel, { paddingBottom: PANEL_PADDING + (safeInsets?.bottom ?? 0) }] }}
      glyph={styles.closeGlyph}
      portalThemeStyle={portalThemeStyle}
    >
      <ScrollView {...fieldScrolling} style={styles.list}>
        {rows.length === 0 && <Text style={styles.empty}>{messages.problemsNone}</Text>}
        {rows.map((row) => (
          <Problem key={row.key} row={row} messages={messages} onGo={onGo} />
        ))}
      </ScrollView>
    </Dialog>
  );
});
