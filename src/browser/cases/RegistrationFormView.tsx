/** The fields and buttons of the browser's registration page. */
import { useEffect, useRef, useState } from 'react';
import { IdentifierFields } from '../../cases/fields/identifierFields';
import { NativeLocationCapture as LocationCapture } from '../../cases/fields/LocationCapture';
import { PhoneNumbers } from '../../cases/fields/phoneFields';
import { OrgUnitSelect } from '../../cases/filters/OrgUnitSelect';
import { IdentifierFacts } from '../../cases/identifiers/IdentifierFacts';
import { calculateRegistrationAge, formatRegistrationAge } from '../../cases/registration/registrationAge';
import {
  BIRTH_MODES,
  type RegistrationFieldName,
  SEX_LABELS,
  TEXT_FIELDS,
} from '../../cases/registration/registrationFields';
import { RespondentConsentPanel, StationConsentPanel } from '../../interview/consent/consentPanels';
import { ConfirmDialog } from '../../kit/ConfirmDialog';
import { Field, Fields } from '../../kit/phone/Field';
import { Button, ErrorText, FieldHint, FieldLabel } from '../../kit/phone/phoneControls';
import { Card, Notice } from '../../kit/phone/phoneLists';
import { Row } from '../../kit/phone/ui';
import { spacing } from '../../kit/theme/theme';
import { t, uiLocale } from '../../language/i18n';
import { useAfterPress } from '../../lib/useAfterPress';
import type { ConsentEnvelope } from '../../model/consent';
import { isInternalPlaceholderUnit } from '../../server/orgUnits';
import { Note } from '../shell/pageParts';
import { ButtonChoice, RegistrationFieldControl } from './RegistrationFieldControl';
import {
  birthFieldOf,
  emptyForm,
  isUnchanged,
  missingAgeInfoIssue,
  type RegistrationForm,
  withBirthMode,
  withField,
  without,
} from './registrationForm';
import type { RegistrationPage } from './useRegistrationPage';
import type { RegistrationSaving } from './useRegistrationSaving';

/**
 * Both values come from hooks and are handed on whole: each card spreads these props to its
 * children, so the whole page works on one form state and one save state.
 */
interface Props {
  page: RegistrationPage;
  saving: RegistrationSaving;
}

const COLUMN = { display: 'flex', flexDirection: 'column', gap: spacing.sm } as const;

/** What every field needs of the form. While it is sent, and once it is registered, nothing can be typed over it. */
function editingOf({ page: { form, setForm }, saving }: Props) {
  // `created` outlasts `busy`, so the fields stay locked after the request has ended, for instance
  // while an identifier warning still waits for an answer.
  const readOnly = saving.busy || form.created !== undefined;
  // `errors` holds translation keys and `issues` holds finished text, so only the former goes
  // through `t`. Where a field has both, the error is the one shown.
  const issueText = (name: RegistrationFieldName) => (form.errors[name] ? t(form.errors[name]) : form.issues[name]);
  // The function form of `setForm` works on the latest state, so two changes within one event do
  // not overwrite each other.
  const updateField = (name: RegistrationFieldName, value: string) => setForm((held) => withField(held, name, value));
  // The old message goes first and a new one is added only if there is one, so a call without a
  // message clears the field's issue. It leaves `errors` and `dirty` alone.
  const report = (name: RegistrationFieldName, message?: string) =>
    setForm((held) => ({ ...held, issues: { ...without(held.issues, name), ...(message && { [name]: message }) } }));
  return {
    readOnly,
    issueText,
    updateField,
    report,
    // The merge is shallow: a nested object such as `place` has to be passed complete. `dirty` is
    // set only when the caller includes it.
    change: (changes: Partial<RegistrationForm>) => setForm((held) => ({ ...held, ...changes })),
    // Binds one field to the form for a `RegistrationFieldControl`. A field without a value is
    // passed as an empty string, which keeps the input controlled from the start.
    control: (field: RegistrationFieldName, label: string) => ({
      field,
      label,
      readOnly,
      value: form.fields[field] ?? '',
      issueMessage: issueText(field),
      onChange: (value: string) => updateField(field, value),
      onIssue: (message?: string) => report(field, message),
    }),
  };
}

/**
 * Takes label, hint and required mark from `TEXT_FIELDS`. A name without an entry there is its own
 * label and gets no hint.
 */
function TextEntry({ name, ...props }: Props & { name: RegistrationFieldName }) {
  const { label = name, help, required } = TEXT_FIELDS.find((entry) => entry.name === name) ?? {};
  return (
    <Field>
      <FieldLabel label={t(label)} required={required} />
      <RegistrationFieldControl {...editingOf(props).control(name, t(label))} />
      {help && <FieldHint>{t(help)}</FieldHint>}
    </Field>
  );
}

/**
 * A new registration chooses its place here; a correction only shows the one it has. A place is a
 * pair of project and site, so the buttons carry the position in `contexts` as their value instead
 * of one of the ids.
 */
function PlaceCard(props: Props) {
  const { contexts, form } = props.page;
  const { place, edited, decision } = form;
  const { change, readOnly } = editingOf(props);
  if (edited) {
    return (
      <Note>
        {isInternalPlaceholderUnit(place.site_id) ? place.project_id : `${place.project_id} · ${place.site_id}`}
      </Note>
    );
  }
  const options = contexts.map(({ project_id, project_name, site_id, site_name }, at) => {
    // The site is left out when its id, or the name that would be shown for it, is an internal
    // placeholder. Project "Hill districts" with site "Hills" reads "Hill districts · Hills"; with
    // a placeholder site it reads "Hill districts" alone.
    const isNamed = ![site_name || site_id, site_id].some(isInternalPlaceholderUnit);
    return { value: String(at), label: `${project_name || project_id}${isNamed ? ` · ${site_name || site_id}` : ''}` };
  });
  // Without a match this is -1, and as "-1" it equals no option's value, so no button is marked.
  const chosen = contexts.findIndex(
    ({ project_id, site_id }) => project_id === place.project_id && site_id === place.site_id,
  );
  function choose(at: string): void {
    // A position outside the list falls back to the present place.
    const { project_id, site_id } = contexts[Number(at)] ?? place;
    // The respondent agreed to one project's notice.
    const kept = project_id === place.project_id ? decision : undefined;
    // Units belong to a site, so the chosen unit is emptied with every choice. A decision survives
    // a move between two sites of one project, but not a move to another project, where consent
    // has to be recorded anew.
    change({ place: { project_id, site_id, org_unit_id: '' }, decision: kept });
  }
  return (
    <Card>
      <Field>
        <FieldLabel label={t('chooseSite')} />
        <ButtonChoice
          label={t('chooseSite')}
          options={options}
          value={String(chosen)}
          disabled={readOnly}
          onChange={choose}
        />
      </Field>
      <UnitField {...props} />
    </Card>
  );
}

/** Nothing where the chosen site has no units. */
export function UnitField(props: Props) {
  const { contexts, form } = props.page;
  const { place, edited } = form;
  const { change, readOnly } = editingOf(props);
  // Project and site must both match. If none does, the list of units below is empty and the field
  // stays away.
  const site = contexts.find(({ project_id, site_id }) => project_id === place.project_id && site_id === place.site_id);
  const units = site?.org_units ?? [];
  // `every` is true for an empty list, so this covers an unknown site, a site without units and
  // one whose units are all closed to selection. A unit that leaves `selectable` undefined counts
  // as selectable.
  if (edited || units.every(({ selectable }) => selectable === false)) return null;
  // The select gets no disabled flag, so its handler drops the change while the form is read-only.
  // "Required" appears only after a refused save, and goes once a unit is chosen because it looks
  // at the present value.
  return (
    <Field>
      <FieldLabel label={t('chooseUnit')} />
      <OrgUnitSelect
        units={units}
        value={place.org_unit_id}
        onChange={(org_unit_id) => readOnly || change({ place: { ...place, org_unit_id } })}
      />
      <ErrorText text={props.saving.wasRefused && !place.org_unit_id ? t('errRequired') : undefined} />
    </Field>
  );
}

/**
 * With a known date of birth the age is worked out from the dates and only displayed. With the
 * mode "unknown" the date control disappears and the age in years becomes the required entry.
 */
function BirthBlock(props: Props) {
  const { form, setForm } = props.page;
  const { birthMode, fields } = form;
  const { control, readOnly } = editingOf(props);
  const isKnown = birthMode !== 'unknown';
  const age = calculateRegistrationAge(fields);
  // There are three outcomes: a calculated age is formatted; without one, a blank date of death
  // brings the request for it; if that date is filled in and still no age results, the text is
  // empty and a dash is shown below.
  const ageText = age ? formatRegistrationAge(age) : fields.date_of_death?.trim() ? '' : t('ageNeedsDeathDate');
  const afterPress = useAfterPress();
  // The check reads `held`, the state at the time of the update, so it sees the last value typed.
  // Its result is laid over the errors of the other fields, which stay.
  const birthBlur = () => setForm((held) => ({ ...held, errors: { ...held.errors, ...missingAgeInfoIssue(held) } }));
  // React's blur event bubbles, so one handler hears all controls of the block. `relatedTarget` is
  // the element that receives the focus: if it lies inside, nothing is checked yet, so moving from
  // the mode buttons to the date raises no error. If it is null, `contains` is false and the check
  // goes ahead.
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it only notices that the focus has left its controls
    <div
      style={COLUMN}
      onBlur={({ currentTarget, relatedTarget }) => currentTarget.contains(relatedTarget) || afterPress(birthBlur)}
    >
      <Field>
        <FieldLabel label={t('fieldDateOfBirth')} required={isKnown} />
        <FieldHint>{t('dobPrecision')}</FieldHint>
        <ButtonChoice
          label={t('dobPrecision')}
          options={BIRTH_MODES.map(({ value, label }) => ({ value, label: t(label) }))}
          value={birthMode}
          disabled={readOnly}
          onChange={(mode) => setForm((held) => withBirthMode(held, mode))}
        />
        {isKnown && (
          <RegistrationFieldControl
            {...control(birthFieldOf(birthMode), t('fieldDateOfBirth'))}
            dateAppearance={birthMode}
          />
        )}
      </Field>
      <Field>
        <FieldLabel label={t(isKnown ? 'fieldEstimatedAge' : 'fieldEstimatedAgeRequired')} required={!isKnown} />
        {isKnown ? (
          <FieldHint>{ageText || '—'}</FieldHint>
        ) : (
          <RegistrationFieldControl {...control('age_years', t('fieldEstimatedAgeRequired'))} />
        )}
      </Field>
    </div>
  );
}

/**
 * Offers the consent panel until a decision is held, then a note with a button that takes the
 * decision back. A refusal on a form with entries makes a detour through the dialog; every other
 * decision is recorded at once.
 */
function ConsentCard(props: Props) {
  const { consent, form, say, setForm } = props.page;
  const { change, readOnly } = editingOf(props);
  // The refusal that waits for confirmation; the dialog is open exactly while this is set.
  const [unconfirmed, setUnconfirmed] = useState<ConsentEnvelope>();
  /** A refusal has yet to be saved, as what was entered before it had. */
  function recordWebConsent(decision: ConsentEnvelope): void {
    // The last save may have asked for it.
    say();
    // A refusal starts from an empty form and carries over only the place and the case being
    // corrected. A consent leaves all entries as they are and adds the decision.
    setForm((held) => ({
      ...(decision.decision === 'refused' ? { ...emptyForm(held.place), edited: held.edited, dirty: true } : held),
      decision,
    }));
  }
  /** A refusal removes what was entered, so a slip must not be enough. */
  const decide = (decision: ConsentEnvelope) =>
    decision.decision === 'refused' && form.dirty ? setUnconfirmed(decision) : recordWebConsent(decision);
  // The key on the project remounts the panel when another project is chosen, so nothing ticked
  // under one project's notice is carried to the next. Changing the decision clears that alone and
  // keeps the typed fields.
  return (
    <Card>
      {unconfirmed && (
        <ConfirmDialog
          destructive
          title={t('queuedRefusalTitle')}
          message={t('formRefusalMessage')}
          confirmLabel={t('queuedRefusalAction')}
          onConfirm={() => recordWebConsent(unconfirmed)}
          onCancel={() => setUnconfirmed(undefined)}
        />
      )}
      {form.decision ? (
        <Row>
          <Note>{t('consentRecordedGranted')}</Note>
          <Button
            size="sm"
            kind="secondary"
            label={t('consentChange')}
            disabled={readOnly}
            onPress={() => change({ decision: undefined })}
          />
        </Row>
      ) : (
        <RespondentConsentPanel
          key={form.place.project_id}
          config={consent.config}
          language={uiLocale()}
          clientDraftId={null}
          busy={props.saving.busy}
          onDecision={decide}
        />
      )}
    </Card>
  );
}

/**
 * When the consent closes the informant's details, address, name and phone numbers give way to a
 * note, while location and remarks can still be filled in.
 */
function InformantCard(props: Props) {
  const { consent, form } = props.page;
  const { change, issueText, readOnly, report, updateField } = editingOf(props);
  const isOpen = !consent.informantClosed;
  const afterPress = useAfterPress();
  // A phone number that `isUnchanged` finds to be as before is not reported as invalid, so an old
  // recorded number does not hold up a correction of something else. Validity goes to `issues` as
  // translated text, which `issueText` shows as it is.
  return (
    <Card>
      <Fields>
        {isOpen ? <TextEntry {...props} name="address" /> : <Note>{t('consentInformantClosed')}</Note>}
        <LocationCapture
          value={form.position}
          disabled={readOnly}
          onChange={(position) => change({ position, dirty: true })}
        />
        {isOpen && <TextEntry {...props} name="informant_name" />}
        {isOpen && (
          <PhoneNumbers
            edge
            values={form.fields}
            errors={{
              informant_phone: issueText('informant_phone'),
              informant_phone_2: issueText('informant_phone_2'),
            }}
            disabled={readOnly}
            onChange={updateField}
            onValidity={(name, valid) =>
              afterPress(() => report(name, valid || isUnchanged(form, name) ? undefined : t('errPhone')))
            }
          />
        )}
        <TextEntry {...props} name="remarks" />
      </Fields>
    </Card>
  );
}

function IdentifiersCard({ page, saving }: Props) {
  const { activeTypes, form, setForm, shownTypes } = page;
  // Recorded numbers whose type the project no longer uses. With active codes A and B and recorded
  // values for A and C, only C is listed. While no active type is known the list stays empty,
  // since otherwise every recorded number would look inactive.
  const inactive = (form.edited?.recorded ?? []).filter(
    ({ code, value }) => value && activeTypes.length > 0 && !activeTypes.some((type) => type.code === code),
  );
  // This has to come before the test for an empty card, or a failed load could look like a project
  // without numbers. The entries live in the page's form, so a retry does not lose them.
  if (page.typesFailed) {
    const retry = <Button size="sm" kind="secondary" label={t('retry')} onPress={page.reloadTypes} />;
    return (
      <Notice tone="error" action={retry}>
        {t('idTypesLoadFailed')}
      </Notice>
    );
  }
  if (shownTypes.length + inactive.length === 0) return null;
  // A new value withdraws the error of its own code only. It also drops a pending age
  // confirmation, so the save has to be started again with the changed form.
  const edit = (code: string, value: string) =>
    setForm((held) => ({
      ...held,
      identifiers: { ...held.identifiers, [code]: value },
      identifierErrors: without(held.identifierErrors, code),
      dirty: true,
      ageReview: undefined,
    }));
  // A warning is to be answered, not typed over: changes are ignored while it stands, yet the
  // fields are kept enabled, even after the registration was created, so that continuing or
  // editing remains possible.
  const isWarned = Object.keys(form.identifierWarnings).length > 0;
  return (
    <Card>
      <IdentifierFields
        edge
        types={shownTypes}
        values={form.identifiers}
        errors={form.identifierErrors}
        warnings={form.identifierWarnings}
        disabled={saving.busy || (form.created !== undefined && !isWarned)}
        onChange={(code, value) => isWarned || edit(code, value)}
        onContinue={saving.continueAfterWarning}
        onEdit={saving.editAfterWarning}
      />
      {inactive.length > 0 && <IdentifierFacts identifiers={inactive} variant="detail" />}
      {inactive.length > 0 && <Note>{t('idInactiveNote')}</Note>}
    </Card>
  );
}

/**
 * Shows the outcome of the last save, the question about the age and the buttons. The first
 * argument of `submit` confirms the age, the second asks for saving alone. Confirming passes
 * `ageReview.saveOnly` on, so the save ends the way the button pressed first intended.
 */
function SaveButtons(props: Props) {
  const { bootstrap, cancel, consent, error, form } = props.page;
  const { busy, savedNotice, submit } = props.saving;
  const { ageReview } = form;
  const isWarned = Object.keys(form.identifierWarnings).length > 0;
  // Shared by both save buttons, so neither gets past an open age question, an identifier warning
  // or a missing consent. Cancel waits only for a running request.
  const save = {
    loading: busy,
    disabled: Boolean(ageReview) || isWarned || consent.stationBlocks || consent.respondentBlocks,
  };
  // Going straight on to an interview is offered only for a new registration by someone who may do
  // intake; then a second button saves without starting. Otherwise a single button saves.
  const canStart = !form.edited && bootstrap.capabilities.intake;
  return (
    <>
      {form.created && !busy && <Notice tone="success">{savedNotice}</Notice>}
      {error !== '' && <Notice tone="error">{error}</Notice>}
      {consent.respondentBlocks && !error && <Note>{t('consentRegistrationBlocked')}</Note>}
      {ageReview && (
        <Notice
          tone="warning"
          action={
            <Row>
              <Button
                kind="secondary"
                label={t('cancel')}
                onPress={() => editingOf(props).change({ ageReview: undefined })}
              />
              <Button label={t('ageReviewSave')} loading={busy} onPress={() => submit(true, ageReview.saveOnly)} />
            </Row>
          }
        >
          {t('ageReviewConfirm')}
        </Notice>
      )}
      <Row>
        <Button {...save} label={t(canStart ? 'registerSaveStart' : 'save')} onPress={() => submit()} />
        {canStart && <Button {...save} kind="secondary" label={t('save')} onPress={() => submit(false, true)} />}
        <Button kind="secondary" label={t('cancel')} disabled={busy} onPress={cancel} />
      </Row>
    </>
  );
}

/**
 * Puts the cards in order and decides which consent cards appear. The respondent's consent and the
 * station's are independent: either, both or neither may be shown.
 */
export function RegistrationFormView(props: Props) {
  const { bootstrap, consent, error, form } = props.page;
  const { busy } = props.saving;
  const { issueText, readOnly, updateField } = editingOf(props);
  const root = useRef<HTMLDivElement>(null);
  // The buttons stand far below the first fields.
  useEffect(() => {
    // Brings the first alert in the page to the middle of the window once the request is over.
    // Because `busy` is a dependency too, a second save that fails with the same text scrolls
    // there again.
    if (error && !busy) root.current?.querySelector('[role=alert]')?.scrollIntoView({ block: 'center' });
  }, [error, busy]);
  return (
    <div ref={root} style={COLUMN}>
      <PlaceCard {...props} />
      <Card>
        <Fields>
          <TextEntry {...props} name="deceased_name" />
          <TextEntry {...props} name="date_of_death" />
          <BirthBlock {...props} />
          <Field>
            <FieldLabel label={t('fieldSex')} required />
            <ButtonChoice
              label={t('fieldSex')}
              options={Object.entries(SEX_LABELS).map(([value, label]) => ({ value, label: t(label) }))}
              value={form.fields.deceased_sex}
              disabled={readOnly}
              onChange={(sex) => updateField('deceased_sex', sex)}
            />
            <ErrorText text={issueText('deceased_sex')} />
          </Field>
        </Fields>
      </Card>
      {consent.isAsked && <ConsentCard {...props} />}
      <InformantCard {...props} />
      {consent.isStationNeeded && (
        <StationConsentPanel
          projectId={form.place.project_id}
          csrf={bootstrap.csrf}
          onChange={consent.setStationRecord}
        />
      )}
      {consent.stationBlocks && <Notice tone="warning">{t('stationConsentBlocked')}</Notice>}
      <IdentifiersCard {...props} />
      <SaveButtons {...props} />
    </div>
  );
}
