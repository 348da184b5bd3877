/** The coder's or reviewer's own note on a case, which nobody else reads. */
import { createContext, useContext, useEffect } from 'react';
import { Text } from 'react-native';
import { MAX_NOTE_LENGTH } from '../../coding/browserDraft';
import type { PrivateNote } from '../../coding/contracts/note';
import { CardInput } from '../../kit/phone/CardInput';
import { Button, ErrorText, FieldHint } from '../../kit/phone/phoneControls';
import { Card } from '../../kit/phone/phoneLists';
import { Row, useUiStyles } from '../../kit/phone/ui';
import { formatWhen } from '../../language/dateText';
import { useStableCallback } from '../../lib/useStableCallback';
import { DRAFT_RESTORED } from '../keptEntries';
import { PanelHeading } from './PanelHeading';
import { type PrivateNoteInput, usePrivateNote } from './usePrivateNote';

/** Closes the area around the panel; none where nothing can be closed. */
export const NotesCloseContext = createContext<(() => void) | undefined>(undefined);

interface PrivateNotePanelProps extends PrivateNoteInput {
  onNoteChanged?: ((note: PrivateNote | null) => void) | undefined;
  /** What becomes of the note, where that isn't as everywhere. */
  hint?: string | undefined;
}

export function PrivateNotePanel({ onNoteChanged, hint, ...input }: PrivateNotePanelProps) {
  const styles = useUiStyles();
  const close = useContext(NotesCloseContext);
  const { note, text, restored, error, saving, edit, save, retry } = usePrivateNote(input);
  const report = useStableCallback((loaded: PrivateNote | null) => onNoteChanged?.(loaded));
  useEffect(() => void report(note), [report, note]);
  const savedAt = formatWhen(note?.updated_at);
  return (
    <Card>
      <PanelHeading>Private note</PanelHeading>
      {note ? (
        <>
          {restored && <FieldHint>{DRAFT_RESTORED}</FieldHint>}
          <CardInput
            multiline
            accessibilityLabel="Private note"
            placeholder="Private note"
            maxLength={MAX_NOTE_LENGTH}
            value={text}
            onChangeText={edit}
            style={{ minHeight: 120 }}
          />
          {hint && <FieldHint>{hint}</FieldHint>}
          <ErrorText text={error} />
          <Row>
            <Button label="Save private note" loading={saving} onPress={save} />
            {close && <Button label="Close" kind="secondary" onPress={close} />}
          </Row>
          {savedAt !== '' && <Text style={styles.muted}>Saved {savedAt}</Text>}
        </>
      ) : error ? (
        <>
          <ErrorText text={error} />
          <Button label="Retry private note" kind="secondary" onPress={retry} />
        </>
      ) : (
        <Text style={styles.muted}>Loading note…</Text>
      )}
    </Card>
  );
}
