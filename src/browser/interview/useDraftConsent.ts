// The respondent's consent to a server draft, and its refusal: by a consent record, or by a "no" in the questionnaire.
import { useState } from 'react';
import { readProjectConsentConfig } from '../../interview/consent/projectConsentConfig';
import { useRespondentConsent } from '../../interview/consent/useRespondentConsent';
import { useWhoNoConfirm } from '../../interview/consent/useWhoNoConfirm';
import { createChecks } from '../../lib/check';
import { useLoad } from '../../lib/useLoad';
import type { ConsentEnvelope } from '../../model/consent';
import type { Answers } from '../../model/draft';
import { ApiError, malformedReply } from '../../model/errors';
import { requestClientJson } from '../../server/api';
import { getDraftConsent, postDraftConsent } from '../../server/browser/consentRequests';
import { submitDraft } from '../../server/browser/intakeRequests';
import { CONSENT_QUESTION, holdsMoreThanRefusal, isRefused } from '../../store/consent/consentAnswers';
import { hasGivenAnswers } from '../../store/drafts/prefill';
import { readDraft } from './draftOpening';
import { OTHER_SECTION } from './draftSections';
import type { OpenInterview } from './interviewLoading';
import { interviewErrorText } from './interviewTexts';
import type { DraftSaving } from './useDraftSaving';

const is = createChecks(malformedReply);
const consentStatus = is.shape({
  consent_required: is.boolean,
  decision: is.lenient(is.oneOf('granted', 'refused')),
  client_draft_id: is.lenient(is.string),
});

export type DraftConsent = ReturnType<typeof useDraftConsent>;

export function useDraftConsent(
  { answers, bootstrap, detail, draftId, resolved, server }: OpenInterview,
  saving: DraftSaving,
  discardFiles: () => unknown,
) {
  const { csrf, links } = bootstrap;
  const drafts = links.intakeDrafts;
  const refusal = useRespondentConsent();
  const [reverts, setReverts] = useState(0);
  const [unconfirmed, setUnconfirmed] = useState<{ refuse(): Promise<unknown> }>();
  const readConfig = () => readProjectConsentConfig(detail.draft.project_id, csrf);

  function enterRefusal(): void {
    server?.enterRefusal();
    discardFiles();
  }

  const consent = useLoad(
    server ? [server] : null,
    async (isCurrent) => {
      const status = consentStatus(await getDraftConsent(drafts, draftId, csrf), 'reply');
      const config = status.consent_required && !status.decision ? await readConfig() : null;
      if (isCurrent()) {
        if (isRefused(answers, status.decision)) enterRefusal();
        // Read again after a refused submission, it must not take back a "no" given since the draft was opened.
        if (!refusal.whoRefused) refusal.restoreFrom(answers);
      }
      return { status, config };
    },
    { errorText: interviewErrorText },
  );
  const status = consent.data?.status;
  const consentRefused = status?.decision === 'refused';

  const whoNo = useWhoNoConfirm({
    onConfirmed() {
      discardFiles();
      refusal.setWhoRefused(true);
      // The store reports a failure and tries again.
      server?.refuse().catch(() => {});
    },
    // The form is rebuilt from the server's draft, so that must have the answers given since the last save.
    onReverted: () =>
      void saving.attempt(async () => {
        await saving.saveAll();
        setReverts((count) => count + 1);
      }),
  });

  /** Where the notice stands before answers, given on a phone or before consent was asked for, a slip would erase them. */
  async function isBegun(): Promise<boolean> {
    const { envelope } = await readDraft(drafts, draftId, csrf);
    const shown = !consentRefused && (saving.latestAnswers() ?? answers);
    return hasGivenAnswers(resolved.instrument, { ...envelope.data, ...shown }, detail.prefill);
  }

  /** The project may have another notice since the page was opened. */
  async function renewNotice() {
    const config = await readConfig();
    consent.update((held) => ({ ...held, config }));
    return config?.notice_versions;
  }

  const recordConsent = (record: ConsentEnvelope, isSure = false): Promise<void> =>
    saving.attempt(async (isCurrent) => {
      if (record.decision === 'refused') {
        if (!isSure && (await isBegun())) return setUnconfirmed({ refuse: () => recordConsent(record, true) });
        // Who is asked anew may agree, and go on with the answers.
        const offered = isSure ? await renewNotice() : undefined;
        if (offered?.every(({ notice_version_id }) => notice_version_id !== record.notice_version_id)) {
          throw new ApiError(422, 'consent_notice_unavailable');
        }
        // First: once the interview counts as refused, nobody comes back for its answers.
        await server?.emptyRefused();
      }
      const reply = await postDraftConsent(drafts, draftId, record, csrf).catch(async (error: unknown) => {
        if (error instanceof ApiError && error.code === 'consent_notice_unavailable') await renewNotice();
        throw error;
      });
      const next = consentStatus(reply, 'reply');
      if (next.decision === 'refused') enterRefusal();
      if (next.decision === 'granted' && consentRefused) await server?.resumeAfterConsentGrant();
      // The panel stays until the page has reloaded; a form in between would take answers that go nowhere.
      if (next.decision === 'granted') return isCurrent() && saving.reloadPage();
      consent.update((held) => ({ ...held, status: next }));
      refusal.setChangingConsent(false);
    });

  /** The draft as the server has it once everything is saved. */
  async function savedDraft() {
    await server?.flush();
    return readDraft(drafts, draftId, csrf);
  }

  const saveRefusal = (refusalData: (answers: Answers) => Answers, isSure = false): Promise<void> =>
    saving.attempt(async (isCurrent) => {
      const { draft, envelope } = await savedDraft();
      // The server adds the outcome to what was sent, as by an attempt whose reply was lost.
      const { interview_outcome: _, ...held } = envelope.data ?? {};
      // The refusal had removed them all: the family may have agreed on a phone since.
      if (!isSure && holdsMoreThanRefusal(held)) {
        return setUnconfirmed({ refuse: () => saveRefusal(refusalData, true) });
      }
      const completion = { valid: true, issues: [], data: refusalData(held) };
      await submitDraft(drafts, draftId, completion, csrf, draft.updated_at);
      if (isCurrent()) saving.finish({ submitted: '1' });
    });

  const reopenConsent = () =>
    saving.attempt(async () => {
      await renewNotice();
      refusal.setChangingConsent(true);
    });

  const grantWhoConsent = () =>
    saving
      .attempt(async (isCurrent) => {
        const { draft } = await savedDraft();
        const sections = { [OTHER_SECTION]: { [CONSENT_QUESTION]: 'yes' } };
        const json = { sections, resume_refused: true, if_updated_at: draft.updated_at };
        await requestClientJson(`${drafts}/${encodeURIComponent(draftId)}`, { method: 'PATCH', json, csrf });
        if (isCurrent()) saving.reloadPage();
      })
      .then(() => refusal.setConfirmWhoGrant(false));

  const isNeeded = server !== undefined && (!status || (status.consent_required && !status.decision));
  return {
    ...refusal,
    ...refusal.refusalHandlers({ consentRefused, saveRefusal, reopenConsent, grantWhoConsent }),
    status,
    config: consent.data?.config,
    loadError: consent.error?.text,
    reload: consent.reload,
    isAsking: isNeeded || refusal.changingConsent,
    isRefused: consentRefused || refusal.whoRefused,
    /** Incremented when the form has to be rebuilt. */
    reverts,
    whoNo,
    decide: (record: ConsentEnvelope) => void recordConsent(record),
    /** The respondent's refusal, while it waits for the interviewer to be sure. */
    unconfirmed: unconfirmed && {
      onCancel: () => setUnconfirmed(undefined),
      onConfirm() {
        setUnconfirmed(undefined);
        void unconfirmed.refuse();
      },
    },
    grantWhoConsent,
  };
}
