import { useEffect, useRef, useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { authorLine, type MentorNote } from '../../browser/home/mentorNotes';
import { guardedNavigate } from '../../browser/shell/navigationGuard';
import { Card, ErrorLine, Headline, Note } from '../../browser/shell/pageParts';
import { useNavigationGuard } from '../../browser/shell/useNavigationGuard';
import { browserErrorText } from '../../kit/browserErrorText';
import { Button } from '../../kit/phone/phoneControls';
import { Row, useUiStyles } from '../../kit/phone/ui';
import { Touchable } from '../../kit/Touchable';
import { spacing, useTheme } from '../../kit/theme/theme';
import { useAction } from '../../kit/useAction';
import { usePagedList } from '../../lib/usePagedList';
import { type CsrfContext, malformedReply } from '../../model/errors';
import { createMentorNote, getMentorCoderCases, retractMentorNote } from '../../server/browser/mentoringRequests';
import { openServerPage } from '../../shell/roles';
import { Input, Line, SmallButton } from '../adminParts';
import { replyOf } from '../adminRequest';

export const PII_WARNING =
  'Do not enter names, places, phone numbers or anything that identifies the person who died or the family.';

export const REVIEW_OUTCOME_LABELS: Readonly<Record<string, string>> = {
  not_reviewed: 'Not reviewed',
  agreed: 'Reviewer agreed',
  changed: 'Reviewer changed',
};

const MAX_NOTE_LENGTH = 2000;

interface MentorCase {
  va_sid: string;
  coded_at?: string;
  final_cod: string;
  review_outcome: string;
  notes?: MentorNote[];
}

/** What is written under the cases and not added yet, by case. */
type UnsentNotes = Map<string, string>;

interface Mentor {
  csrf: CsrfContext;
  userId: string;
}

interface CoderCasesProps extends Mentor {
  district: string;
  coderId: string;
  label: string;
  period: string;
  onBack: () => void;
}

export function CoderCases({ district, coderId, label, period, onBack, ...mentor }: CoderCasesProps) {
  const { rows, loading, error, hasMore, loadMore } = usePagedList<MentorCase>(
    [district, coderId, period],
    async (after) => {
      const { cases, next } = await replyOf<{ cases?: MentorCase[]; next?: string | null }>(
        getMentorCoderCases(district, coderId, period, after, mentor.csrf),
      );
      return { rows: cases ?? [], next: next || null };
    },
    { errorText: browserErrorText },
  );
  const unsent = useRef<UnsentNotes>(new Map()).current;
  useNavigationGuard(
    () => unsent.size > 0,
    undefined,
    undefined,
    () => JSON.stringify([...unsent]),
  );
  return (
    <>
      <Row>
        <Button kind="secondary" label="Back to coders" onPress={onBack} />
      </Row>
      <Headline>{`${label}: coded cases`}</Headline>
      {!hasMore && <ErrorLine>{error?.text}</ErrorLine>}
      {!loading && !error && rows.length === 0 && <Note>No coded cases in this period.</Note>}
      {rows.map((coded) => (
        <CaseRow key={coded.va_sid} coded={coded} unsent={unsent} {...mentor} />
      ))}
      {hasMore && (
        <>
          <ErrorLine>{error?.text}</ErrorLine>
          <Button kind="secondary" label="Load more" disabled={loading} onPress={loadMore} />
        </>
      )}
    </>
  );
}

function useCaseNotes({ va_sid, notes: initial }: MentorCase, csrf: CsrfContext, unsent: UnsentNotes) {
  const [notes, setNotes] = useState(initial ?? []);
  const [text, setText] = useState('');
  const { busy, message, attempt, report } = useAction();
  useEffect(() => {
    if (text.trim()) unsent.set(va_sid, text);
    else unsent.delete(va_sid);
  }, [unsent, va_sid, text]);

  const add = () =>
    attempt(async () => {
      const note = await replyOf<MentorNote>(createMentorNote(va_sid, text.trim(), csrf));
      // Nothing says that it was kept, so the text must stay.
      if (!note.note_id) throw malformedReply();
      setNotes((before) => [...before, note]);
      setText('');
    }, browserErrorText);

  const retract = (noteId: string) =>
    retractMentorNote(noteId, csrf).then(
      () => setNotes((before) => before.filter((note) => note.note_id !== noteId)),
      (error) => report(browserErrorText(error)),
    );

  return { notes, text, setText, sending: busy, error: message, add, retract };
}

function CaseRow({ coded, unsent, csrf, userId }: Mentor & { coded: MentorCase; unsent: UnsentNotes }) {
  const { va_sid, coded_at, final_cod, review_outcome } = coded;
  const styles = useUiStyles();
  const { ui } = useTheme();
  const { notes, text, setText, sending, error, add, retract } = useCaseNotes(coded, csrf, unsent);
  const outcome = REVIEW_OUTCOME_LABELS[review_outcome] ?? review_outcome;
  return (
    <Card testID="mentor-case">
      <View>
        <Touchable
          accessibilityRole="link"
          onPress={() => guardedNavigate(() => openServerPage(userId, `/coding/area/${encodeURIComponent(va_sid)}`))}
          style={sheet.link}
        >
          <Text style={[styles.headline, { color: ui.primary, textDecorationLine: 'underline' }]}>{va_sid}</Text>
        </Touchable>
        <Line>{`Coded ${coded_at?.slice(0, 10) ?? ''} - ${final_cod} - ${outcome}`}</Line>
      </View>
      {notes.map((note) => (
        <View key={note.note_id} style={[sheet.note, { borderColor: ui.primary }]}>
          <View style={sheet.noteText}>
            <Line>{note.body}</Line>
            <Note>{authorLine(note)}</Note>
          </View>
          {note.can_retract && <RetractButton retract={() => retract(note.note_id)} />}
        </View>
      ))}
      <Note>{PII_WARNING}</Note>
      <Input
        multiline
        accessibilityLabel={`Note on ${va_sid}`}
        placeholder="Feedback for the coder on this case"
        maxLength={MAX_NOTE_LENGTH}
        readOnly={sending}
        value={text}
        onChangeText={setText}
        style={sheet.field}
      />
      <ErrorLine>{error}</ErrorLine>
      <Row>
        <Button size="sm" label="Add note" disabled={sending || !text.trim()} onPress={add} />
      </Row>
    </Card>
  );
}

/** A second request for the same note would be refused, and report a failure after the success. */
function RetractButton({ retract }: { retract: () => Promise<void> }) {
  const { busy, run } = useAction();
  return <SmallButton kind="danger" label="Retract" loading={busy} onPress={() => run(retract)} />;
}

const sheet = StyleSheet.create({
  link: { alignSelf: 'flex-start', maxWidth: '100%' },
  note: {
    flexDirection: 'row',
    alignItems: 'flex-start',
    gap: spacing.xs,
    paddingLeft: spacing.sm,
    borderLeftWidth: 3,
  },
  noteText: { flex: 1, minWidth: 0 },
  field: { minHeight: 72 },
});
