/*
 * Loads the mentors' notes for a coder and shows them in a card, where each unread one can be
 * marked as read. The loaded list is the one source for the card: a successful mark changes the
 * note in it, and the count in the heading, the border colour and the button follow from that.
 */
import { StyleSheet, View } from 'react-native';
import { Button } from '../../kit/phone/phoneControls';
import { Row, useUiStyles } from '../../kit/phone/ui';
import { spacing, useTheme } from '../../kit/theme/theme';
import { useLoad } from '../../lib/useLoad';
import type { CsrfContext } from '../../model/errors';
import { getMyMentorFeedback, markMentorFeedbackRead } from '../../server/browser/mentoringRequests';
import { Headline, Note, Paragraph } from '../shell/pageParts';
import { authorLine, type MentorNote } from './mentorNotes';

interface Feedback extends MentorNote {
  va_sid: string;
  read: boolean;
}

/** The mentors' notes on a coder's cases. An extra on the home page, so its failures stay silent. */
export function MentorFeedbackPanel({ csrf }: { csrf: CsrfContext }) {
  const styles = useUiStyles();
  const { ui } = useTheme();
  const { data: notes, update } = useLoad([csrf], async (): Promise<Feedback[]> => {
    // A reply without a list of notes counts as no notes.
    const sent = (await getMyMentorFeedback(csrf))?.notes;
    return Array.isArray(sent) ? sent : [];
  });
  // Covers loading, failure and an empty list alike: the card appears only when there is something
  // to read.
  if (!notes?.length) return null;

  // The change is applied to the list held when the reply arrives, so marking two notes in quick
  // succession keeps both marks. After a failure the note stays unread with its button, and can be
  // tried again.
  const markRead = (noteId: string) =>
    markMentorFeedbackRead(noteId, csrf).then(
      () => update((held) => held.map((note) => (note.note_id === noteId ? { ...note, read: true } : note))),
      () => {},
    );
  // With three notes of which one is read the heading says "(2 unread)"; at zero the bracket is
  // left out.
  const unread = notes.filter((note) => !note.read).length;
  return (
    <View style={styles.card}>
      <Headline>{unread > 0 ? `Feedback from mentors (${unread} unread)` : 'Feedback from mentors'}</Headline>
      {notes.map((note) => (
        <View key={note.note_id} style={[sheet.note, { borderColor: note.read ? ui.separator : ui.primary }]}>
          <Note>{`${note.va_sid} - ${authorLine(note)}`}</Note>
          <Paragraph>{note.body}</Paragraph>
          {!note.read && (
            <Row>
              <Button kind="secondary" size="sm" label="Mark as read" onPress={() => markRead(note.note_id)} />
            </Row>
          )}
        </View>
      ))}
    </View>
  );
}

const sheet = StyleSheet.create({
  note: { gap: spacing.xxs, paddingLeft: spacing.sm, borderLeftWidth: 3 },
});
