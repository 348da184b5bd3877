import { useRouter } from 'expo-router';
import { useEffect, useRef, useState } from 'react';
import { useAppState } from '../../app-state/appState';
import { goHome } from '../../app-state/goHome';
import { errorText } from '../../kit/errorText';
import { useToast } from '../../kit/toasts';
import { t } from '../../language/i18n';
import { joined } from '../../lib/joined';
import type { AccountRecord } from '../../model/account';
import { isSessionEnd } from '../../model/errors';
import { goBack } from '../../shell/goBack';
import { openInterviewerDb } from '../../store/db/interviewerDb';
import { holdDraftOpen } from '../../store/drafts/openDrafts';
import { definitionErrorMessage } from './definitionErrors';
import { loadProjectDraft, loadStandaloneDraft } from './draftLoaders';
import type { InterviewLoadContext, InterviewParams, LoadedInterview } from './loadedInterview';

type InterviewLoading =
  | { kind: 'loading' }
  | { kind: 'blocked'; message: string }
  | { kind: 'loaded'; interview: LoadedInterview; load: number };

/** What the interviewer has to know before going on. Two lines of it show at once, so what asks for something comes first. */
function openingNotice({ caseGone, closedOnServer, changedElsewhere, differsFromRegistration }: LoadedInterview) {
  const closed = caseGone ? 'draftClosedOnServer' : closedOnServer && 'draftSyncBlockedAttention';
  const notices = [
    closed,
    differsFromRegistration && 'interviewDiffersFromRegistration',
    !closed && changedElsewhere && 'draftConflictNotice',
  ] as const;
  return joined(
    notices.map((key) => key && t(key)),
    '\n',
  );
}

/** Prepares the interview, anew after every lock and whenever the screen is asked for another one. */
export function useInterviewLoading(
  account: AccountRecord | undefined,
  draftId: string | undefined,
  params: InterviewParams,
) {
  const { lockVersion, reload } = useAppState();
  const router = useRouter();
  const { show } = useToast();
  const [loading, setLoading] = useState<InterviewLoading>({ kind: 'loading' });
  const [locale, setLocale] = useState('en');
  const [isTraining, setTraining] = useState(false);
  const [attempt, setAttempt] = useState(0);
  const loads = useRef(0);
  const { siteId, orgUnitId, deathId, clientDeathId } = params;

  // biome-ignore lint/correctness/useExhaustiveDependencies: of the route, only where the interview belongs
  useEffect(() => {
    let current = true;
    let release: (() => void) | undefined;
    const isCurrent = () => current;
    const tell = (text: string) => show({ kind: 'info', text, detail: text });
    const block = (message: string) => setLoading({ kind: 'blocked', message });

    const load = ++loads.current;
    async function prepare(user: AccountRecord, id: string): Promise<void> {
      const context: Omit<InterviewLoadContext, 'db'> = {
        account: user,
        draftId: id,
        params,
        lockVersion,
        router: { back: () => goBack(router, user), replace: router.replace },
        setLoaded: (interview) => {
          const notice = openingNotice(interview);
          if (notice) tell(notice);
          setLoading({ kind: 'loaded', interview, load });
        },
        setLocale,
        setTrainingDraft: setTraining,
        holdDraft: (projectId) => {
          if (current) release ??= holdDraftOpen(id, projectId);
        },
        isCurrent,
        tell,
        block,
      };
      try {
        const db = await openInterviewerDb(user.user_id);
        if (current) await (user.standalone ? loadStandaloneDraft : loadProjectDraft)({ ...context, db });
      } catch (error) {
        if (!current) return;
        if (isSessionEnd(error)) {
          await reload();
          if (current) goHome(router);
        } else block(definitionErrorMessage(error) ?? errorText(error));
      }
    }

    setLoading({ kind: 'loading' });
    if (account && draftId) void prepare(account, draftId);
    return () => {
      current = false;
      release?.();
    };
  }, [account, draftId, siteId, orgUnitId, deathId, clientDeathId, lockVersion, router, attempt]);

  return { loading, locale, setLocale, isTraining, refresh: () => setAttempt(attempt + 1) };
}
