/** The pieces of the screen that follows up one death. */
import type { ReactNode } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { heading } from '../../kit/accessibility';
import { Field } from '../../kit/phone/Field';
import { Button, ChoiceRow, ErrorText, TextField } from '../../kit/phone/phoneControls';
import { Card, Notice, SeparatedRows } from '../../kit/phone/phoneLists';
import { Row, stateLabel, useUiStyles } from '../../kit/phone/ui';
import { useShell } from '../../kit/shellContext';
import { spacing } from '../../kit/theme/theme';
import { dayText } from '../../language/dateText';
import { t } from '../../language/i18n';
import { sexLabel } from '../../language/sexLabel';
import type { CaseAction, CaseDetail, RegistrationRecord } from '../../model/cases';
import { ErrorCode } from '../../server/errorCodes';
import { CONTACT_OUTCOMES } from '../../store/cases/caseActions';
import { deathFix, deathPhoneUrl } from '../../store/cases/deathActions';
import { localToday } from '../../store/cases/registrationRules';
import { otherDraftWarning } from '../caseCardTexts';
import { confirmDiscard } from '../confirmDiscard';
import { type ActionForm, actionContent, canFollowUp, countsAsSent } from './caseActionRules';
import type { CaseView } from './useCase';

/**
 * Draws one death as cards, either the server's case or a registration that waits on the phone,
 * together with the contact and visit form and the actions still queued. The parts keep no state
 * of their own: the loaded records, the open form and the busy flag come from `view`. Presses go
 * back through it, as calls to its actions or as a whole new form, and the next render shows what
 * came of them.
 */
export interface PartProps {
  view: CaseView;
}

/**
 * Lines leaves out undefined, null and the empty string, so callers pass fields on without
 * checking them first.
 */
type Value = string | number | null | undefined;
/**
 * The label key is also the React key in Lines, so it may occur only once in a list.
 */
type Line = [labelKey: string, value: Value];

/** A calendar day is the same day everywhere; a time is shown as the day it falls on here. */
function localDay(value: string | null | undefined): string | undefined {
  // A missing value turns into NaN and so into an invalid date. Passing null straight to Date
  // would give 1 January 1970, and the screen would show it as a real day.
  const date = new Date(value ?? Number.NaN);
  if (Number.isNaN(date.getTime())) return undefined;
  // Ten characters is a bare YYYY-MM-DD, which Date reads as midnight UTC. West of Greenwich
  // 2026-01-05 would come out as 4 January in local time, so it is formatted in UTC; a longer
  // value uses the phone's own zone.
  return value?.length === 10 ? dayText(date, 'UTC') : dayText(date);
}

function Lines({ lines, muted = false }: { lines: Line[]; muted?: boolean }) {
  const styles = useUiStyles();
  // Compares with each kind of empty value instead of testing for truth, so that an age of 0 is
  // still shown.
  const filled = lines.filter(([, value]) => value !== undefined && value !== null && value !== '');
  if (filled.length === 0) return null;
  return (
    <View style={sheet.lines}>
      {filled.map(([labelKey, value]) => (
        <Text key={labelKey} style={muted ? styles.muted : styles.text}>
          {`${t(labelKey)}: ${value}`}
        </Text>
      ))}
    </View>
  );
}

function Phones({ view, phones }: PartProps & { phones: readonly Value[] }) {
  const styles = useUiStyles();
  const { actions, busy } = view;
  return phones.map((phone, index) => {
    const number = String(phone ?? '');
    if (!number.trim()) return null;
    // The number stays readable even where deathPhoneUrl makes no link of it; only the call button
    // goes away then.
    return (
      // biome-ignore lint/suspicious/noArrayIndexKey: the first and the second number keep their places
      <Row key={index}>
        <Text style={[styles.text, sheet.phone]}>{number}</Text>
        {deathPhoneUrl(number) && (
          <Button
            kind="secondary"
            label={t('callInformant')}
            disabled={busy}
            onPress={() => void actions.callPhone(number)}
          />
        )}
      </Row>
    );
  });
}

/**
 * Serves both cards: a household address and the fields of a registration each fit what deathFix
 * accepts.
 */
function Location({ view, place }: PartProps & { place: Parameters<typeof deathFix>[0] }) {
  const styles = useUiStyles();
  const fix = deathFix(place);
  if (!fix) return null;
  const { actions, busy } = view;
  return (
    <>
      <Row>
        <Button
          kind="secondary"
          style={sheet.grow}
          label={t('directions')}
          disabled={busy}
          onPress={() => void actions.openDirections(fix)}
        />
        <Button
          kind="secondary"
          style={sheet.grow}
          label={t('shareLocation')}
          disabled={busy}
          onPress={() => void actions.shareLocation(fix)}
        />
      </Row>
      {fix.accuracy_m !== null && (
        <Text style={styles.muted}>{t('locationAccuracyAbout', { meters: Math.round(fix.accuracy_m) })}</Text>
      )}
    </>
  );
}

export function CaseSection({ view, found }: PartProps & { found: CaseDetail }) {
  const styles = useUiStyles();
  const { sync } = useShell();
  const { deceased, informant, household_address: household } = found;
  // A refused death reads as sent once countsAsSent finds an interview of it. Last contact and
  // next visit fall back to the raw text if localDay cannot read them. The date of death has no
  // such fallback: an unreadable one gives undefined, and Lines drops the line.
  return (
    <Card>
      <Text style={styles.muted}>{found.unique_id}</Text>
      {found.code_now && <Text style={styles.muted}>{t('readyForCodeOnWeb')}</Text>}
      {found.other_draft_active && (
        <Text style={styles.muted}>
          {otherDraftWarning(found.other_draft_started_at, found.other_draft_started_by, sync)}
        </Text>
      )}
      {found.other_complete_interview && <Notice tone="warning">{t('otherCompleteInterviewNotice')}</Notice>}
      <Lines
        muted
        lines={[
          ['fieldAge', deceased.age_years],
          ['fieldSex', sexLabel(deceased.sex)],
          ['fieldDateOfDeath', localDay(deceased.date_of_death)],
          ['fieldPlaceOfDeath', deceased.place_of_death],
          ['chooseUnit', found.unit_name],
          ['deathStatus', countsAsSent(view.shown) ? t('badgeSent') : stateLabel(found.state)],
          ['lastContact', localDay(found.last_contact_at) ?? found.last_contact_at],
          ['nextVisit', localDay(found.next_visit_at) ?? found.next_visit_at],
        ]}
      />
      <Lines
        lines={[
          ['fieldInformantName', informant.name],
          ['fieldAddress', household.address],
          ['fieldHouseStreet', household.house_street],
          ['fieldVillageWard', household.village_ward],
          ['fieldLandmark', household.landmark],
          ['fieldRemarks', found.remarks],
        ]}
      />
      <Location view={view} place={household} />
      <Phones view={view} phones={[informant.phone, informant.phone_2]} />
    </Card>
  );
}

export function RegistrationSection({ view, registration }: PartProps & { registration: RegistrationRecord }) {
  const styles = useUiStyles();
  const { shown, actions, busy } = view;
  const { fields, state } = registration;
  // A held registration needs a correction or a discard; any other state is shown as waiting to be
  // sent.
  const isHeld = state === 'needs_edit';
  /** Without its registration it would never be sent. */
  const holdsInterview = Boolean(shown.draft && !shown.draft.death_id);
  /** The server has an interview of the death, and takes no other. */
  const isTooLate = isHeld && shown.refusal?.code === ErrorCode.CASE_COMPLETED;
  /** The demo's limit comes without words, and no correction helps. */
  const message = shown.refusal?.code === ErrorCode.DEMO_LIMIT ? t('demoLimit') : shown.refusal?.message;
  // Falsy when the registration came too late, because that case has its own message and would
  // otherwise show two.
  const reason = isHeld && !isTooLate && message;
  const phones = [fields.informant_phone, fields.informant_phone_2];
  // Discard shows for a held registration when no interview depends on it, or when it came too
  // late. Take one with a draft that has no death_id: refused for a wrong field, it gets a notice
  // and no discard button, so the interview is not lost with it; refused with CASE_COMPLETED, it
  // gets the button, an extra confirmation text, and true as the withInterviews argument.
  return (
    <Card>
      <QueueState isHeld={isHeld} />
      {isTooLate && <ErrorText text={t('registrationTooLate')} />}
      {reason && <ErrorText text={t('refusalNotAccepted', { reason })} />}
      <Row>
        <Button kind="secondary" label={t('editRegistration')} onPress={view.editRegistration} />
        {isHeld && (isTooLate || !holdsInterview) && (
          <Button
            kind="danger"
            label={t('discard')}
            disabled={busy}
            onPress={() =>
              confirmDiscard(
                () => void actions.discardThisRegistration(isTooLate),
                holdsInterview ? t('registrationInterviewDiscard') : undefined,
              )
            }
          />
        )}
      </Row>
      {isHeld && holdsInterview && !isTooLate && <Notice>{t('registrationHoldsInterview')}</Notice>}
      <Text {...heading(2)} style={styles.headline}>
        {t('contactDetailsHeading')}
      </Text>
      <Lines
        lines={[
          ['fieldAge', fields.age_years],
          ['fieldSex', sexLabel(fields.deceased_sex)],
          ['fieldDateOfDeath', localDay(fields.date_of_death)],
          ['dobPrecision', fields.date_of_birth ?? fields.date_of_birth_partial],
          ['fieldAddress', fields.address],
          ['fieldHouseStreet', fields.address_house_street],
          ['fieldVillageWard', fields.address_village_ward],
          ['fieldLandmark', fields.address_landmark],
          ['fieldInformantName', fields.informant_name],
          ['fieldRemarks', fields.remarks],
        ]}
      />
      <Location view={view} place={fields} />
      <Phones view={view} phones={phones} />
      {phones.every((phone) => !phone?.trim()) && <Notice>{t('contactDetailsUnavailable')}</Notice>}
      {!canFollowUp(shown) && <Notice>{t('caseActionsUnavailable')}</Notice>}
    </Card>
  );
}

function QueueState({ isHeld }: { isHeld: boolean }) {
  const styles = useUiStyles();
  return <Text style={isHeld ? styles.error : styles.muted}>{t(isHeld ? 'needsEdit' : 'pendingSend')}</Text>;
}

/** Records a contact attempt or plans a visit; without an open form, the two buttons that open it. */
export function ActionArea({ view }: PartProps) {
  const { shown, form, busy, openForm } = view;
  // An open form comes before the check of the state, so a reload that closes the case does not
  // take away what was typed. saveAction checks canFollowUp again and answers with a message
  // instead of queueing.
  if (form) return <ActionFormCard view={view} form={form} />;
  if (!canFollowUp(shown)) return null;
  // saveAction returns without a word when there is no store, so the form cannot be opened from
  // here before the store is there.
  const isOff = !shown.db || busy;
  return (
    <Row>
      <Button
        kind="secondary"
        style={sheet.grow}
        label={t('logAttempt')}
        disabled={isOff}
        onPress={() => openForm('attempt')}
      />
      <Button
        kind="secondary"
        style={sheet.grow}
        label={t('setVisit')}
        disabled={isOff}
        onPress={() => openForm('visit')}
      />
    </Row>
  );
}

/**
 * Each change copies the form and replaces one field. That keeps editingId, which saveAction uses
 * as the client_id; without it a corrected action would be queued under a new id.
 */
function ActionFormCard({ view, form }: PartProps & { form: ActionForm }) {
  const styles = useUiStyles();
  const { busy, setForm, actions } = view;
  // A refusal plans no visit, but a date that keeps it from being saved must be in sight.
  const asksForDate = form.kind === 'visit' || form.outcome !== 'refused' || actionContent(form) === 'errVisitDate';
  // A refused attempt with an empty date hides the field. With 2026-02-30 typed, actionContent
  // answers errVisitDate before it looks at the outcome, so the field stays and can be corrected.
  // A valid date is hidden but remains in the form, and is left out of what is queued.
  return (
    <View style={{ gap: spacing.sm }}>
      {form.kind === 'attempt' && (
        <Card grouped>
          <SeparatedRows choice>
            {CONTACT_OUTCOMES.map((outcome) => (
              <ChoiceRow
                key={outcome}
                label={t(`outcome_${outcome}`)}
                selected={outcome === form.outcome}
                disabled={busy}
                onPress={() => setForm({ ...form, outcome })}
              />
            ))}
          </SeparatedRows>
        </Card>
      )}
      {asksForDate && (
        <Field>
          <Text style={styles.muted}>{t('visitDate')}</Text>
          <TextField
            accessibilityLabel={t('visitDate')}
            placeholder={localToday()}
            keyboardType="numbers-and-punctuation"
            autoCorrect={false}
            editable={!busy}
            value={form.date}
            onChangeText={(date) => setForm({ ...form, date })}
          />
          <Text style={styles.muted}>YYYY-MM-DD</Text>
        </Field>
      )}
      <Row>
        <Button style={sheet.grow} label={t('save')} disabled={busy} onPress={() => void actions.saveAction()} />
        <Button
          kind="secondary"
          style={sheet.grow}
          label={t('cancel')}
          disabled={busy}
          onPress={() => setForm(undefined)}
        />
      </Row>
    </View>
  );
}

export function QueuedAction({ view, action }: PartProps & { action: CaseAction }): ReactNode {
  const styles = useUiStyles();
  // Edit and discard appear only for a held action. Edit hands the action itself to openForm,
  // along with its kind.
  const isHeld = action.state === 'needs_edit';
  // An attempt shows its outcome alone, even if it carries a visit date as well. A visit without a
  // readable date shows a dash.
  const text =
    action.kind === 'attempt'
      ? t('actionAttempt', { outcome: t(`outcome_${action.body.outcome}`) })
      : t('actionVisit', { date: localDay(action.body.next_visit_at) ?? '-' });
  return (
    <Card>
      <View>
        <Text style={styles.text}>{text}</Text>
        <QueueState isHeld={isHeld} />
      </View>
      {isHeld && (
        <Row>
          <Button
            kind="secondary"
            label={t('edit')}
            disabled={view.busy}
            onPress={() => view.openForm(action.kind, action)}
          />
          <Button
            kind="danger"
            label={t('discard')}
            disabled={view.busy}
            onPress={() => void view.actions.discard(action)}
          />
        </Row>
      )}
    </Card>
  );
}

/**
 * Can stand last because the components read it only when they render. flexShrink lets a long
 * number wrap instead of pushing the call button out of its row.
 */
const sheet = StyleSheet.create({
  lines: { gap: spacing.xxs },
  grow: { flexGrow: 1 },
  phone: { flexGrow: 1, flexShrink: 1 },
});
