// Saves the registration page's form: a new death, a correction, or a refusal.
import { useEffect, useRef, useState } from 'react';
import { browserErrorText } from '../../kit/browserErrorText';
import { useToast } from '../../kit/toasts';
import { useAction } from '../../kit/useAction';
import { t } from '../../language/i18n';
import { useLatest } from '../../lib/useLatest';
import { useStableCallback } from '../../lib/useStableCallback';
import { ApiError } from '../../model/errors';
import { randomUUID } from '../../platform/crypto';
import { hasInterviewRegistrationAccess } from '../../server/accessSummary';
import { clearIdentifierTypeCache } from '../../server/browser/identifierRequests';
import { identifierFieldErrors } from '../../store/cases/identifiers';
import { registrationNeedsAgeConfirmation } from '../../store/cases/registrationRules';
import { startDraftAt } from '../interview/draftStart';
import { guardedNavigate } from '../shell/navigationGuard';
import {
  type EditedRecord,
  formProblems,
  placeBody,
  type RegistrationForm,
  registrationBody,
  registrationChanges,
  without,
  withoutRefusal,
} from './registrationForm';
import {
  createRegistration,
  postRefusal,
  refreshEditedRegistration,
  saveRegistrationChanges,
} from './registrationRequests';
import type { RegistrationPage } from './useRegistrationPage';

/**
 * Every submission goes through `run`, which clears the old message, does the work and gives
 * whatever is thrown to `showFailure`. `submit` then finishes a registration that was already
 * created, or lets `check` decide whether the form may go on to `saveChanges` or `create`. Both
 * record the reply in the form first, and go on to `finishCreate` or `finishEdit` at once if no
 * identifier warnings came back; otherwise the page waits until each warning is answered. The form
 * itself belongs to `page` and is changed through its `setForm`. A refusal takes its own path,
 * with its own id and answers, and calls `action.run` directly.
 */
type Created = NonNullable<RegistrationForm['created']>;

const hasEntries = (map: object) => Object.keys(map).length > 0;

/**
 * The id goes out as `client_draft_id`. It stays the same while a failed refusal is tried again,
 * and `leaveRefusal` replaces it when the page may go on to another respondent.
 */
const newRefusal = () => ({ id: randomUUID(), age: '', sex: '' });

/** The server found fault with what was sent. */
const isFaulted = (error: unknown) => error instanceof ApiError && [400, 422].includes(error.status);

export type RegistrationSaving = ReturnType<typeof useRegistrationSaving>;

export function useRegistrationSaving(page: RegistrationPage) {
  const { bootstrap, consent, form, routes, say, shownTypes } = page;
  const { access, capabilities, csrf, links } = bootstrap;
  const action = useAction();
  const toast = useToast();
  const mounted = useLatest();
  /** A registration whose reply may have been lost. Sent again under its id, the server knows it. */
  const unanswered = useRef<{ text: string; id: string }>(undefined);
  const [refusal, setRefusal] = useState(newRefusal);
  const [wasRefused, setWasRefused] = useState(false);
  // Merges into the form as held when the update is applied, not into the `form` of this render.
  // Changes made after an await therefore keep what was entered in the meantime.
  const change = (changes: Partial<RegistrationForm>) => page.setForm((held) => ({ ...held, ...changes }));
  const savedNotice = t('savedDeath', { name: form.fields.deceased_name?.trim() });

  // Leaves after the next render, when the navigation guard has seen that nothing is unsaved.
  const [exit, setExit] = useState<Parameters<RegistrationPage['replace']>>();
  // `exit` is never cleared, so the effect must not depend on a function that is new with each
  // render: it would navigate again every time.
  const replace = useStableCallback(page.replace);
  useEffect(() => {
    if (exit) replace(...exit);
  }, [exit, replace]);
  function leaveTo(...target: Parameters<RegistrationPage['replace']>): void {
    change({ dirty: false });
    setExit(target);
  }

  // Picks the next page from what the user may do. With `saveOnly` and intake access it is the
  // interview home; without `saveOnly`, but with `canStart` false, it is the list of deaths or,
  // lacking that, the workspace. If starting the draft fails, the error reaches `showFailure`
  // while `form.created` stays, so submitting again retries this step without registering a second
  // death.
  async function finishCreate({ deathId, canStart, saveOnly }: Created): Promise<void> {
    const { project_id, site_id, org_unit_id } = form.place;
    const mayInterview =
      capabilities.intake && hasInterviewRegistrationAccess(access, project_id, site_id, org_unit_id);
    if (!saveOnly && mayInterview && canStart) {
      const draftId = await startDraftAt(links.intakeDrafts, { ...form.place, death_id: deathId }, csrf);
      leaveTo(routes.interviewForm, { draftId });
    } else if (saveOnly && capabilities.intake) leaveTo(routes.interviewHome, { saved: '1' });
    else if (capabilities.registeredDeaths) page.showList(true, savedNotice);
    else leaveTo('/workspace');
  }

  // `isChanged` is false when there was nothing to send. The user then leaves by the same route,
  // but without a notice that something was saved.
  function finishEdit(isChanged: boolean): void {
    if (page.fromSupervisor) {
      // The list begins anew there, and may not show this death.
      if (isChanged) toast.show({ kind: 'success', text: savedNotice });
      leaveTo(routes.supervision);
    } else if (capabilities.registeredDeaths) page.showList(true, isChanged ? savedNotice : '');
    else leaveTo(routes.interviewHome, isChanged ? { saved: '1' } : {});
  }

  async function create(saveOnly: boolean, isCurrent: () => boolean): Promise<void> {
    const body = registrationBody(form, shownTypes, consent.toSend);
    // The text is taken before the id is added, so that equal forms compare equal. Sent twice
    // after a lost reply, the same form keeps its id; with one letter of the name changed it gets
    // a new one.
    const text = JSON.stringify(body);
    // A changed form may be about somebody else, and must not take the place of a death that did arrive.
    if (unanswered.current?.text !== text) unanswered.current = { text, id: randomUUID() };
    const { warnings, ...death } = await createRegistration({ ...body, client_death_id: unanswered.current.id }, csrf);
    // Reached only on success. After a failure the id is kept for the next attempt, and after a
    // success an identical form would count as a new death.
    unanswered.current = undefined;
    const created = { ...death, saveOnly };
    // Stored before anything else can fail: from here on `submit` sees `form.created` and no
    // longer calls `create`.
    change({ created, dirty: false, identifierWarnings: warnings });
    // `created` is handed over because `form` in this closure still dates from before the reply.
    // `isCurrent` is asked after the await, so a late reply is still recorded but does not
    // navigate.
    if (isCurrent() && !hasEntries(warnings)) await finishCreate(created);
  }

  async function saveChanges(edited: EditedRecord, isCurrent: () => boolean): Promise<void> {
    // Only the differences from `edited` are sent. Without any there is no request at all, and the
    // consent is not sent either.
    const changes = registrationChanges(form, edited, shownTypes);
    if (!hasEntries(changes)) return finishEdit(false);
    const { updatedAt, warnings: all } = await saveRegistrationChanges(
      edited,
      { ...changes, consent: consent.toSend },
      csrf,
    );
    // Each waits for an answer at its field, so one without a field would hold the form for good.
    const isShown = ([code]: [string, string]) => shownTypes.some((type) => type.code === code);
    const warnings = Object.fromEntries(Object.entries(all).filter(isShown));
    const { fields, position, identifiers } = form;
    // What was just sent becomes the new basis for comparison, together with the new `updatedAt`.
    // Without this, a further save from the same page would send the same changes again with the
    // old time.
    change({
      dirty: false,
      identifierWarnings: warnings,
      edited: { ...edited, updatedAt, fields, position, identifiers },
    });
    if (isCurrent() && !hasEntries(warnings)) finishEdit(true);
  }

  /** Whoever interviews nobody has no interviews to go back to, and may meet the next refusal on this very page. */
  function leaveRefusal(notice = ''): void {
    if (capabilities.intake) {
      leaveTo(routes.interviewHome);
    } else {
      setRefusal(newRefusal());
      page.showList(true, notice);
    }
  }

  async function showFailure(error: unknown): Promise<void> {
    const { edited } = form;
    // Without codes the status alone decides, so `is(422)` matches any 422. The branches below
    // name their codes, and the last one takes whatever is left.
    const is = (status: number, ...codes: string[]) =>
      error instanceof ApiError && error.status === status && (codes.length === 0 || codes.includes(error.code ?? ''));
    let text = is(422) ? t('serverValidation') : browserErrorText(error);
    if (edited && is(409, 'death_stale')) {
      // A failed reload is turned into undefined: the form then stays as it was and the user reads
      // a server error. A successful one replaces the user's entries with the latest record and
      // keeps only the consent decision.
      const latest = await refreshEditedRegistration(bootstrap, edited).catch(() => undefined);
      if (latest) page.setForm({ ...latest, decision: form.decision });
      text = t(latest ? 'registrationChanged' : 'serverError');
    } else if (edited && is(409, 'case_completed', 'case_closed', 'details_pending')) {
      // Locks the form and drops its unsaved state, since these entries can no longer be saved.
      change({ dirty: false, edited: { ...edited, locked: true } });
      text = t('supervisionDeathNotEditable');
    } else if (is(422, 'consent_required_for_informant')) {
      // Without its configuration, or with an outdated one, the page has no consent step that could lift this.
      if (!consent.config?.consent_required) void consent.reload();
      text = t('stationConsentBlocked');
    } else if (is(422, 'consent_notice_unavailable')) {
      // The project may have another notice since the page was opened.
      if (!consent.isStation) change({ decision: undefined });
      void consent.reload();
      text = t(consent.isStation ? 'stationConsentNoNotice' : 'consentNoticeChanged');
    } else if (!consent.isStation && is(422, 'consent_required', 'consent_conflict')) {
      change({ decision: undefined });
      void consent.reload();
      text = t('consentRegistrationBlocked');
    } else {
      const identifierErrors = identifierFieldErrors(error);
      // Also set when the map is empty, which removes identifier errors left from an earlier
      // attempt.
      change({ identifierErrors });
      // The project may have other numbers since they were loaded.
      if (hasEntries(identifierErrors)) {
        clearIdentifierTypeCache();
        void page.reloadTypes();
      }
      // Set in this branch alone. `run` has already reset it, so a consent problem or a stale
      // record leaves it false even though the server answered with an error.
      setWasRefused(isFaulted(error));
    }
    say({ error: text });
  }

  /** False when the form shows what has to be mended or confirmed first. */
  function check(confirmed: boolean, saveOnly: boolean): boolean {
    // A consent block ends the check before the fields are looked at, so their errors are not
    // renewed until it is lifted.
    if (consent.stationBlocks || consent.respondentBlocks) {
      say({ error: t(consent.stationBlocks ? 'stationConsentBlocked' : 'consentRegistrationBlocked') });
      return false;
    }
    const problems = formProblems(form, shownTypes);
    const isWrong = [problems.errors, problems.identifierErrors, form.issues].some(hasEntries);
    // The age is asked about only once nothing else is wrong. The first `submit()` then stores
    // `ageReview` with its `saveOnly` and sends nothing; `submit(true, saveOnly)` passes and
    // clears it again.
    const asksAge = !isWrong && !confirmed && registrationNeedsAgeConfirmation(form.fields);
    change({ ...problems, ageReview: asksAge ? { saveOnly } : undefined });
    if (isWrong) say({ error: t('registerFixErrors') });
    return !isWrong && !asksAge;
  }

  const run = (work: (isCurrent: () => boolean) => Promise<void> | void) =>
    action.run(async () => {
      say();
      setWasRefused(false);
      try {
        await work(mounted.watch());
      } catch (error) {
        await showFailure(error);
      }
    });

  const submit = (confirmed = false, saveOnly = false) =>
    run((isCurrent) => {
      // The death is already registered, so the check is skipped. The button pressed now decides
      // about `saveOnly`, not the one pressed at creation.
      if (form.created) return finishCreate({ ...form.created, saveOnly });
      if (!check(confirmed, saveOnly)) return;
      return form.edited ? saveChanges(form.edited, isCurrent) : create(saveOnly, isCurrent);
    });

  return {
    busy: action.busy,
    savedNotice,
    /** The server found fault with the last registration or refusal that was sent. */
    wasRefused,
    submit,
    continueAfterWarning(code: string): void {
      // With warnings for A and B, answering A leaves B and the page stays. Answering B leaves
      // none, and the flow that was held up goes on.
      const left = without(form.identifierWarnings, code);
      change({ identifierWarnings: left });
      if (!hasEntries(left)) void run(() => (form.created ? finishCreate(form.created) : finishEdit(true)));
    },
    // After a correction it is enough to drop the warnings, as the form is still an edit. A new
    // death has to be opened again by its id, or the form would remain a finished creation.
    editAfterWarning(): void {
      change({ identifierWarnings: {} });
      if (!form.created) return;
      leaveTo(routes.registration, {
        deathId: form.created.deathId,
        ...(!capabilities.intake && { registered: 'mine' }),
      });
    },
    refusal: {
      age: refusal.age,
      sex: refusal.sex,
      onAge: (age: string) => setRefusal({ ...refusal, age }),
      onSex: (sex: string) => setRefusal({ ...refusal, sex }),
      onNew: () => guardedNavigate(() => leaveRefusal()),
      onSave: () =>
        action.run(async () => {
          const body = {
            client_draft_id: refusal.id,
            ...placeBody(form.place),
            refusal_age_group: refusal.age || undefined,
            refusal_sex: refusal.sex || undefined,
            consent: form.decision,
          };
          // The error handler is the second argument of `then`, not a `catch`, so it handles a
          // failed request but not an error thrown by `leaveRefusal`.
          await postRefusal(body, csrf).then(
            () => leaveRefusal(t('consentRecordedRefused')),
            (error: unknown) => {
              // The respondent refused an outdated notice, and has to hear the project's present one.
              if (error instanceof ApiError && error.code === 'consent_notice_unavailable') {
                page.setForm(withoutRefusal);
                return showFailure(error);
              }
              setWasRefused(isFaulted(error));
              say({ error: browserErrorText(error) });
            },
          );
        }),
    },
  };
}
