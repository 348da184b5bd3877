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
import { type CsrfContext, malformedReply, unlessMissing } from '../../model/errors';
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

interface CaseOnPage extends MentorCase {
  /** Its notes as the server has them now. */
  storedNotes: () => Promise<MentorNote[]>;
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
  const { rows, loading, error, hasMore, loadMore } = usePagedList<CaseOnPage>(
    [district, coderId, period],
    async function loadPage(after) {
      const { cases, next } = await replyOf<{ cases?: MentorCase[]; next?: string | null }>(
        getMentorCoderCases(district, coderId, period, after, mentor.csrf),
      );
      const storedNotes = async ({ va_sid }: MentorCase): Promise<MentorNote[]> =>
        (await loadPage(after)).rows.find((coded) => coded.va_sid === va_sid)?.notes ?? [];
      const rows = cases?.map((coded) => ({ ...coded, storedNotes: () => storedNotes(coded) }));
      return { rows: rows ?? [], next: next || null };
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

function useCaseNotes({ va_sid, notes: initial, storedNotes }: CaseOnPage, csrf: CsrfContext, unsent: UnsentNotes) {
  const [notes, setNotes] = useState(initial ?? []);
  const [text, setText] = useState('');
  const { busy, message, setMessage, attempt, report } = useAction();
  useEffect(() => {
    if (text.trim()) unsent.set(va_sid, text);
    else unsent.delete(va_sid);
  }, [unsent, va_sid, text]);

  /** A request that failed can have got through, and the coder must not get the same note twice. */
  const failed = useRef(false);
  const add = () =>
    attempt(async () => {
      const body = text.trim();
      const isUnseen = ({ note_id }: MentorNote) => !notes.some((seen) => seen.note_id === note_id);
      const unseen = failed.current ? (await storedNotes()).filter(isUnseen) : [];
      failed.current = true;
      const arrived = unseen.find((note) => note.body === body);
      const note = arrived ?? (await replyOf<MentorNote>(createMentorNote(va_sid, body, csrf)));
      // Nothing says that it was kept, so the text must stay.
      if (!note.note_id) throw malformedReply();
      failed.current = false;
      setNotes((before) => [...before, ...unseen.filter((other) => other !== note), note]);
      setText('');
    }, browserErrorText);

  function retract(noteId: string): Promise<void> {
    setMessage('');
    // An earlier request may have gone through without its reply: then the note is gone already.
    return unlessMissing(retractMentorNote(noteId, csrf)).then(
      () => setNotes((before) => before.filter((note) => note.note_id !== noteId)),
      (error) => report(browserErrorText(error)),
    );
  }

  return { notes, text, setText, sending: busy, error: message, add, retract };
}

function CaseRow({ coded, unsent, csrf, userId }: Mentor & { coded: CaseOnPage; unsent: UnsentNotes }) {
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
