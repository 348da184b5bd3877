/*
 * Loads one case with its possible duplicates and shows the summary, the allowed decisions, edit
 * buttons, the visit note and, for a submitted case, the decisions about its interview. There are
 * two ways out of a change: `onDone` hands a message to the owner after a decision, while a change
 * to the identifiers reloads the data here and leaves the case open. What can be edited depends
 * both on the server's reply and on what the host supports.
 */
import { type ReactNode, useState } from 'react';
import { Text, View } from 'react-native';
import { heading } from '../kit/accessibility';
import { Button, ErrorText } from '../kit/phone/phoneControls';
import { Card } from '../kit/phone/phoneLists';
import { Row, useUiStyles } from '../kit/phone/ui';
import { spacing } from '../kit/theme/theme';
import { t } from '../language/i18n';
import { useLoad } from '../lib/useLoad';
import { malformedReply } from '../model/errors';
import { CaseSummary } from './CaseSummary';
import { SupervisionActions } from './SupervisionActions';
import * as api from './supervisionApi';
import { ActionFailure, SingleChoice, useSupervisionAction } from './supervisionControls';
import type { CaseProps } from './supervisionHost';
import { caseLine, orDash, supervisionErrorText, whenText } from './supervisionTexts';

interface SupervisionCaseDetailProps extends Omit<CaseProps, 'row'> {
  deathId: string;
  /** Without it there is no back button. */
  onBack?: (() => void) | undefined;
  /** After a change that leaves the case open. */
  onChanged?: () => void;
}

export function SupervisionCaseDetail({ host, deathId, onBack, onDone, onChanged }: SupervisionCaseDetailProps) {
  const styles = useUiStyles();
  const { request, openInterviewEdit } = host;
  const { data, error, reload } = useLoad(
    [request, deathId],
    async () => {
      // Both requests must succeed. If either fails the whole load fails, so the list of
      // duplicates is not shown as empty when it could not be read.
      const [detail, duplicates] = await Promise.all([
        api.getCaseDetail(request, deathId),
        api.getPossibleDuplicates(request, deathId),
      ]);
      // Everything below reads from the case, so a reply without one is turned into an error here
      // and reaches the user as text.
      if (!detail.case) throw malformedReply();
      return { ...detail, duplicates };
    },
    { errorText: (failure) => supervisionErrorText(failure, host.errorText) },
  );
  const back = onBack && (
    <Row>
      <Button size="sm" kind="secondary" label={t('supervisionBack')} onPress={onBack} />
    </Row>
  );

  // This covers the time before there is any data, when an error takes the place of the whole
  // view. The back button is included so that the user can still leave. An error that arises while
  // data is present is shown at the bottom instead.
  if (!data) {
    return (
      <Card>
        {back}
        {error ? <ErrorText text={error.text} /> : <Line>{t('loading')}</Line>}
      </Card>
    );
  }
  const { case: row, edit_interview: interview, duplicates } = data;
  // The button needs both an interview to edit in the reply and a host that can open one.
  const editInterview = interview && openInterviewEdit && (() => openInterviewEdit(interview));
  return (
    <View testID="supervision-detail" style={{ gap: spacing.sm }}>
      {back}
      <Text {...heading(2)} style={styles.headline}>
        {t('supervisionCaseDetail')}
      </Text>
      <Card>
        <CaseSummary row={row} variant="detail" />
        <SupervisionActions {...{ host, row, onDone }} />
        {(editInterview || row.can_edit_death) && (
          <Row>
            {editInterview && (
              <Button size="sm" kind="secondary" label={t('supervisionEditInterview')} onPress={editInterview} />
            )}
            {row.can_edit_death && (
              <Button
                size="sm"
                kind="secondary"
                label={t('supervisionEditDeath')}
                onPress={() => host.openDeathEdit(deathId)}
              />
            )}
          </Row>
        )}
        {host.identifierAction?.(row, () => {
          // The promise is not awaited because the load reports its own failure through `error`.
          // `onDone` is not called, as nothing was decided and the case should stay open.
          void reload();
          onChanged?.();
        })}
      </Card>
      <VisitNote note={data.visit_note} />
      <Card label={t('supervisionPossibleDuplicates')}>
        {duplicates.length === 0 && <Line>{t('supervisionNoPossibleDuplicates')}</Line>}
        {duplicates.map((other) => (
          <Text key={other.death_id} style={styles.text}>
            {caseLine(other, ' · ')}
          </Text>
        ))}
      </Card>
      {row.state === 'submitted' && !row.consent_withdrawn && (
        <InterviewDecisions {...{ host, row, onDone }} candidates={data.candidates} />
      )}
      <ErrorText text={error?.text} />
    </View>
  );
}

const Line = ({ children }: { children: ReactNode }) => <Text style={useUiStyles().muted}>{children}</Text>;

/**
 * With no note the destructuring falls back to an empty object, so only the line saying so
 * appears. For a redacted note the date is still shown, but address and remarks are held back even
 * if the reply contains them.
 */
function VisitNote({ note }: { note: api.SupervisionDetailReply['visit_note'] }) {
  const styles = useUiStyles();
  const { date, redacted, address, remarks } = note ?? {};
  return (
    <Card label={t('supervisionVisitNote')}>
      {!note && <Line>{t('supervisionNoVisitNote')}</Line>}
      {date ? <Text style={styles.text}>{t('supervisionVisitDate', { date })}</Text> : null}
      {redacted && <Line>{t('supervisionVisitWithheld')}</Line>}
      {!redacted && address ? <Text style={styles.text}>{t('supervisionVisitAddress', { address })}</Text> : null}
      {!redacted && remarks ? <Text style={styles.text}>{t('supervisionVisitRemarks', { remarks })}</Text> : null}
    </Card>
  );
}

/**
 * The text key is built from the code, so a code added to either list of reasons needs a text
 * named `supervisionReason_` followed by that code.
 */
const reasonOptions = <Code extends string>(codes: readonly Code[]) =>
  codes.map((value) => ({ value, label: t(`supervisionReason_${value}`) }));

/** Choosing another complete interview of the death, and sending the present one back to its interviewer. */
function InterviewDecisions(props: CaseProps & { candidates: api.SupervisionDetailReply['candidates'] }) {
  // The default replaces undefined only. A null for the candidates has to be turned into a list
  // before it gets here, or reading its length would throw.
  const { host, row, candidates = [], onDone } = props;
  const { death_id: deathId, unique_id, va_sid: vaSid } = row;
  const styles = useUiStyles();
  const [choiceReason, setChoiceReason] = useState<api.ChooseInterviewReason>();
  const [reopenReason, setReopenReason] = useState<api.ReopenReason>();
  // Two separate actions let each failure appear in the card of its own button. Their busy states
  // are combined, so that neither decision can be sent while the other is under way.
  const choosing = useSupervisionAction(host);
  const reopening = useSupervisionAction(host);
  const busy = choosing.busy || reopening.busy;
  // The message is empty because nothing was saved. The owner is only asked to fetch the case
  // again.
  const onReload = () => onDone('');

  // The button is already disabled without a reason. The check narrows the type for the call. One
  // reason serves for all candidates, and the button pressed decides which draft is sent.
  async function choose(draftId: string): Promise<void> {
    if (!choiceReason) return;
    await api.chooseInterview(host.request, deathId, draftId, choiceReason);
    onDone(t('supervisionSaved', { unique_id }));
  }
  // This call identifies the interview by its `va_sid`, not by the death, which is why the card
  // below is left out for a case without one.
  async function reopen(): Promise<void> {
    if (!vaSid || !reopenReason) return;
    await api.reopenForRevision(host.request, vaSid, reopenReason);
    onDone(t('supervisionRevisionDone'));
  }

  // The second card also depends on the source: an interview whose source is `odk` is not offered
  // for revision here. The candidates card is shown in either case, with a line of text when the
  // list is empty.
  return (
    <>
      <Card label={t('supervisionCandidates')}>
        {candidates.length === 0 ? (
          <Line>{t('supervisionNoCandidates')}</Line>
        ) : (
          <SingleChoice
            name="supervision-choose-reason"
            label={t('supervisionReasonChoice')}
            options={reasonOptions(api.CHOOSE_INTERVIEW_REASONS)}
            value={choiceReason}
            onChange={setChoiceReason}
          />
        )}
        {candidates.map(({ draft_id, interviewer_name, completed_at }) => (
          <View key={draft_id} style={{ gap: spacing.xs }}>
            <Text style={styles.text}>
              {t('supervisionCandidateLine', { name: orDash(interviewer_name), completed: whenText(completed_at) })}
            </Text>
            <Row>
              <Button
                label={t('supervisionChooseInterview')}
                disabled={busy || !choiceReason}
                onPress={() => choosing.send(() => choose(draft_id))}
              />
            </Row>
          </View>
        ))}
        <ActionFailure failure={choosing.failure} onReload={onReload} />
      </Card>
      {Boolean(vaSid) && row.source !== 'odk' && (
        <Card>
          <SingleChoice
            name="supervision-revision-reason"
            label={t('supervisionReasonRevision')}
            options={reasonOptions(api.REVISION_REASONS)}
            value={reopenReason}
            onChange={setReopenReason}
          />
          <Row>
            <Button
              kind="secondary"
              label={t('supervisionReopenRevision')}
              disabled={busy || !reopenReason}
              onPress={() => reopening.send(reopen)}
            />
          </Row>
          <ActionFailure failure={reopening.failure} onReload={onReload} />
        </Card>
      )}
    </>
  );
}
