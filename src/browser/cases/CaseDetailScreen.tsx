/** One registered death: the deceased, how to reach the family, and the way to the interview. */
import { useLocalSearchParams } from 'expo-router';
import { View } from 'react-native';
import { otherDraftWarning } from '../../cases/caseCardTexts';
import { MapsLink } from '../../cases/fields/mapLinkControls';
import { IdentifierFacts } from '../../cases/identifiers/IdentifierFacts';
import { Field } from '../../kit/phone/Field';
import { Button, FieldLabel } from '../../kit/phone/phoneControls';
import { Card, Notice } from '../../kit/phone/phoneLists';
import { Row, stateLabel } from '../../kit/phone/ui';
import { dayText } from '../../language/dateText';
import { t } from '../../language/i18n';
import { sexLabel } from '../../language/sexLabel';
import { isRealDay, parseTime } from '../../lib/dates';
import { openAddress } from '../../platform/dialogs';
import { CodeNowButton } from '../../queue/CodeNowButton';
import type { ClientBootstrap } from '../../server/browser/intakeRequests';
import { routeParam } from '../../shell/navigation';
import { canFollowUpDeath, deathPhoneUrl } from '../../store/cases/deathActions';
import { ContextualHelpBanner } from '../../workspace/help/ContextualHelpBanner';
import { AddIdentifierAction } from '../identifiers/AddIdentifierAction';
import { useAppState } from '../session/appState';
import { Headline, Note, Paragraph } from '../shell/pageParts';
import { WebShell } from '../shell/WebShell';
import { DateControl } from './DateControl';
import { ButtonChoice } from './RegistrationFieldControl';
import {
  type BrowserCase,
  type CasePage,
  interviewStep,
  stateOf,
  submittedInterview,
  useCaseDetail,
} from './useCaseDetail';

/**
 * The page hook's result, with the death passed beside it: `Case` draws these cards once `found`
 * is present, so they need no loading or missing check of their own.
 */
interface Props {
  page: CasePage;
  found: BrowserCase;
}

/**
 * Each value is also the tail of a label key, `outcome_` plus the value, so a new outcome needs
 * its label too. 'refused' is the one that takes the date field away.
 */
const OUTCOMES = ['reached', 'no_answer', 'wrong_number', 'moved', 'refused'] as const;

/** A bare day stays the same day in every time zone. */
function localDate(text: string | null | undefined): string {
  // Text that can't be read as a time gives NaN and is shown as it stands; null and undefined
  // become an empty string, which `Facts` then leaves out.
  const time = parseTime(text);
  if (!text || Number.isNaN(time)) return text ?? '';
  // '2024-03-05' is formatted in UTC, because in a zone west of Greenwich midnight UTC still
  // belongs to 4 March. A value with a time of day is given no zone here.
  return dayText(new Date(time), isRealDay(text) ? 'UTC' : undefined);
}

/** By label key; empty values are left out. */
function Facts({ facts }: { facts: Record<string, string | number | null | undefined> }) {
  // The test is on the text, not on truthiness: an age of 0 becomes '0' and is kept, while null,
  // undefined and '' drop out.
  const lines = Object.entries(facts).filter(([, value]) => String(value ?? '') !== '');
  // With no lines left nothing is drawn, not even an empty box that would add a gap to the card. A
  // label shared with a form may end in an asterisk, which is cut off: 'Age *' with 0 reads 'Age:
  // 0'.
  return (
    lines.length > 0 && (
      <View style={{ gap: 4 }}>
        {lines.map(([key, value]) => (
          <Note key={key}>{`${t(key).replace(/\s*\*\s*$/, '')}: ${value}`}</Note>
        ))}
      </View>
    )
  );
}

/**
 * The key on `Case` joins the session generation and the death's id. When either changes, React
 * mounts a new `Case`, so an open form or an error from one death can't show under another.
 * Without a bootstrap just the shell and the help banner appear.
 */
export function NewCaseDetailScreen() {
  const { bootstrap, sessionGeneration } = useAppState();
  const deathId = routeParam(useLocalSearchParams(), 'deathId') ?? '';
  return (
    <WebShell title={t('deathDetails')}>
      <ContextualHelpBanner screen="caseDetail" />
      {bootstrap && <Case key={`${sessionGeneration}:${deathId}`} bootstrap={bootstrap} deathId={deathId} />}
    </WebShell>
  );
}

/**
 * A found death wins over `loading` and `error`: its cards stay in place during a reload, and an
 * error is shown beneath them. Without one, loading comes first, then the error's own text, then
 * the message that there is no such death.
 */
function Case({ bootstrap, deathId }: { bootstrap: ClientBootstrap; deathId: string }) {
  const page = useCaseDetail(bootstrap, deathId);
  const { found, loading, error } = page;
  return (
    <>
      <Row>
        <Button
          size="sm"
          kind="secondary"
          label={t('backToDeaths')}
          onPress={() => page.open(page.routes.interviewHome, { tab: 'deaths' })}
        />
      </Row>
      {found ? (
        <>
          <Summary page={page} found={found} />
          <Contact page={page} found={found} />
          <Submitted page={page} found={found} />
          <Actions page={page} found={found} />
          {error ? <Notice tone="error">{error}</Notice> : null}
          {page.isSaved && <Notice tone="success">{t('registrationSaved')}</Notice>}
        </>
      ) : loading ? (
        <Note>{t('loading')}</Note>
      ) : (
        <Notice tone="error">{error || t('deathNotFound')}</Notice>
      )}
    </>
  );
}

/**
 * Values come from the nested `deceased` record first, and the row's flat columns fill the gaps.
 * The heading uses `||`, so an empty name falls through to the next name and at last to
 * `unique_id`; the age uses `??`, so a nested age of 0 is not replaced.
 */
function Summary({ page, found }: Props) {
  // The nested record may be absent; an empty object lets the reads below fall back to the row's
  // columns without a check at each one.
  const deceased = found.deceased ?? {};
  const state = stateLabel(stateOf(found));
  // The flags are compared with `true`, so a missing one counts as no. The code button needs both
  // `page.codeNow` and the row's `va_sid`; when either is lacking, a note takes its place.
  return (
    <Card>
      <Headline>{deceased.name || found.deceased_name || found.unique_id}</Headline>
      <Note>{`${found.unique_id ?? ''} · ${state}`}</Note>
      {found.code_now === true &&
        (page.codeNow && found.va_sid ? (
          <CodeNowButton {...page.codeNow} vaSid={found.va_sid} disabled={page.busy} />
        ) : (
          <Note>{t('readyForCodeOnWeb')}</Note>
        ))}
      {found.other_draft_active === true && (
        <Notice>{otherDraftWarning(found.other_draft_started_at, found.other_draft_started_by)}</Notice>
      )}
      {found.other_complete_interview === true && <Notice>{t('otherCompleteInterviewNotice')}</Notice>}
      <IdentifierFacts identifiers={found.identifiers} variant="detail" />
      <AddIdentifierAction row={found} onChanged={page.reload} />
      <Facts
        facts={{
          fieldSex: sexLabel(deceased.sex ?? found.deceased_sex),
          fieldAge: deceased.age_years ?? found.age_years,
          fieldDateOfDeath: localDate(deceased.date_of_death ?? found.date_of_death),
          fieldDateOfBirth: deceased.date_of_birth || deceased.date_of_birth_partial,
          fieldPlaceOfDeath: deceased.place_of_death,
          usersFilterUnit: found.unit_name ?? found.org_unit_name,
          deathStatus: state,
          nextVisit: localDate(found.next_visit_at),
          lastContact: localDate(found.last_contact_at),
        }}
      />
    </Card>
  );
}

/**
 * Shows what is known about reaching the family and says so when there is nothing. The informant's
 * name stands above the phone numbers and the address facts below them, hence two `Facts` blocks.
 */
function Contact({ page, found: { informant, household_address: home, remarks } }: Props) {
  // Trimming comes before the Set, so ' 555 ' and '555' make one row. The number is also the row's
  // React key and therefore has to be unique. The filter then removes missing and blank numbers.
  const phones = [...new Set([informant?.phone?.trim(), informant?.phone_2?.trim()])].filter((phone) => phone);
  // Kept in a variable because the list is both drawn and searched for content by `isEmpty`; a
  // fact added here counts in both places.
  const facts = {
    fieldAddress: home?.address,
    fieldHouseStreet: home?.house_street,
    fieldVillageWard: home?.village_ward,
    fieldLandmark: home?.landmark,
    fieldRemarks: remarks,
  };
  // `Number.isFinite` turns the latitude into a yes or no before the test. A latitude of 0, on the
  // equator, would otherwise be falsy and count as no location.
  const isEmpty = ![informant?.name, ...phones, Number.isFinite(home?.latitude), ...Object.values(facts)].some(Boolean);
  return (
    <Card>
      <Headline>{t('contactDetailsHeading')}</Headline>
      <Facts facts={{ fieldInformantName: informant?.name }} />
      {phones.map((phone) => {
        // A number for which no phone address can be made is still shown as text, without a call
        // button. If opening the address fails, the rejection goes to the page's error line
        // instead of being lost.
        const url = deathPhoneUrl(phone);
        return (
          <Row key={phone}>
            <Paragraph>{phone}</Paragraph>
            {url && (
              <Button
                size="sm"
                kind="secondary"
                label={t('callInformant')}
                onPress={() => openAddress(url).catch(page.reportError)}
              />
            )}
          </Row>
        );
      })}
      <Facts facts={facts} />
      <MapsLink latitude={home?.latitude} longitude={home?.longitude} />
      {isEmpty && <Note>{t('contactDetailsUnavailable')}</Note>}
    </Card>
  );
}

/**
 * `submittedInterview` decides whether there is anything to show and what may be done with it.
 * Viewing and correcting are independent, so the card may have both buttons, one or neither.
 * `correction` doubles as the route parameters of the interview form and is handed over unchanged.
 */
function Submitted({ page: { busy, open, routes }, found }: Props) {
  const submitted = submittedInterview(found);
  if (!submitted) return null;
  const { vaSid, submittedAt, canView, correction } = submitted;
  return (
    <Card>
      <Headline>{t('submittedInterviewHeading')}</Headline>
      {submittedAt ? <Note>{t('submittedOn', { date: localDate(submittedAt) })}</Note> : null}
      <Row>
        {canView && (
          <Button
            kind="secondary"
            label={t('viewSubmittedAnswers')}
            disabled={busy}
            onPress={() => open(routes.codingCase, { vaSid, mode: 'view' })}
          />
        )}
        {correction && (
          <Button
            label={t('correctInterview')}
            disabled={busy}
            onPress={() => open(routes.interviewForm, correction)}
          />
        )}
      </Row>
    </Card>
  );
}

/**
 * The buttons and the one form they share. `page.openForm` is told which kind is wanted, the
 * fields write back through `setForm`, `page.saveAction` saves, and setting the form to undefined
 * closes it.
 */
function Actions({ page, found }: Props) {
  const { busy, form, setForm } = page;
  // One answer governs both follow-up buttons and the note that replaces them, so the two can't
  // disagree.
  const canFollowUp = canFollowUpDeath(stateOf(found));
  // The interview button disappears once the state is 'submitted' and is disabled while
  // `interviewStep` finds no step to take. `busy` covers every action of the page: with a form
  // open the spinner belongs on Save, so the interview button spins just when there is no form.
  // The date field serves a visit and each outcome except 'refused'; choosing 'refused' empties
  // the date, and switching back afterwards does not restore it.
  return (
    <>
      <Row>
        {stateOf(found) !== 'submitted' && (
          <Button
            label={t(found.my_draft_id ? 'resumeInterview' : 'startInterview')}
            disabled={busy || !interviewStep(found)}
            loading={busy && !form}
            onPress={page.startOrResume}
          />
        )}
        {canFollowUp && (
          <Button kind="secondary" label={t('logAttempt')} disabled={busy} onPress={() => page.openForm('attempt')} />
        )}
        {canFollowUp && (
          <Button kind="secondary" label={t('setVisit')} disabled={busy} onPress={() => page.openForm('visit')} />
        )}
      </Row>
      {!canFollowUp && <Note>{t('caseActionsUnavailable')}</Note>}
      {form && (
        <Card>
          <Headline>{t(form.kind === 'attempt' ? 'logAttempt' : 'setVisit')}</Headline>
          {form.kind === 'attempt' && (
            <ButtonChoice
              label={t('logAttempt')}
              options={OUTCOMES.map((value) => ({ value, label: t(`outcome_${value}`) }))}
              value={form.outcome}
              disabled={busy}
              // A date that can't be seen any more must not keep the refusal from being saved.
              onChange={(outcome) => setForm({ ...form, outcome, ...(outcome === 'refused' && { date: '' }) })}
            />
          )}
          {form.outcome !== 'refused' && (
            <Field>
              <FieldLabel label={t('visitDate')} />
              <DateControl
                precision="date"
                label={t('visitDate')}
                value={form.date}
                onChange={(date) => setForm({ ...form, date })}
              />
            </Field>
          )}
          <Row>
            <Button label={t('save')} loading={busy} onPress={page.saveAction} />
            <Button kind="secondary" label={t('cancel')} disabled={busy} onPress={() => setForm(undefined)} />
          </Row>
        </Card>
      )}
    </>
  );
}
