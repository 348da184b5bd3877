/** The interview screen: loads one interview, asks for consent, and holds the questionnaire from first answer to last. */
import { Redirect, useLocalSearchParams, useRouter } from 'expo-router';
import { type RefObject, useEffect, useRef, useState } from 'react';
import { useAppState } from '../app-state/appState';
import { useAccount } from '../app-state/useAccount';
import { useStableAccount } from '../app-state/useStableAccount';
import { ConfirmDialog } from '../kit/ConfirmDialog';
import { errorText } from '../kit/errorText';
import { FullSpinner } from '../kit/phone/stateViews';
import { Screen } from '../kit/phone/ui';
import { t } from '../language/i18n';
import { isUuid } from '../lib/guards';
import type { AccountRecord } from '../model/account';
import { goBack } from '../shell/goBack';
import { routeParam } from '../shell/navigation';
import { standaloneTranslationVersion } from '../standalone/translations';
import { isUnlocked } from '../store/db/interviewerDb';
import type { SendErrorNote } from '../store/sendErrors';
import { StaleRefusalError } from './consent/consentSteps';
import { useInterviewConsent } from './consent/useInterviewConsent';
import { ConsentView, inInterviewLanguage, MessageView, ReadOnlyView, RefusalView } from './interviewViews';
import { dueIntakeNote, welcomeMessage } from './loading/intakeNote';
import type { InterviewParams, LoadedInterview } from './loading/loadedInterview';
import { useDisplayInstrument } from './loading/useDisplayInstrument';
import { useInterviewLoading } from './loading/useInterviewLoading';
import { Questionnaire } from './Questionnaire';
import { useInterviewSaving } from './saving/useInterviewSaving';

/**
 * The parts of the address that the form takes notice of; others are dropped. `as const` keeps the
 * names literal.
 */
const PARAMS = ['userId', 'draftId', 'projectId', 'siteId', 'orgUnitId', 'deathId', 'clientDeathId'] as const;

/**
 * Decides what may be shown before an interview exists: it sends the user away without an account,
 * a valid draft id or an unlocked database, then shows the states of loading, and hands a loaded
 * interview to `Interview`. The hooks stand above the first return, since React needs them in the
 * same order at each render.
 */
export function Form() {
  const { lockVersion, holdRefresh } = useAppState();
  const router = useRouter();
  const given = useLocalSearchParams();
  const params: InterviewParams = Object.fromEntries(PARAMS.map((name) => [name, routeParam(given, name)]));
  const account = useStableAccount(useAccount(params.userId));
  // An id that isn't a UUID counts as none and ends in the redirect to the start below.
  const draftId = isUuid(params.draftId) ? params.draftId : undefined;
  useEffect(holdRefresh, [holdRefresh]);
  // Saving can outlast the render that started it. Through the ref it can compare with the newest
  // lock version, where a plain value would stay the one of that render.
  const currentLockVersion = useRef(lockVersion);
  useEffect(() => {
    currentLockVersion.current = lockVersion;
  }, [lockVersion]);
  const { loading, locale, setLocale, isTraining, refresh } = useInterviewLoading(account, draftId, params);

  // An interview loaded under an earlier lock version is no longer shown, even if the database has
  // been unlocked again since. This stands before the redirects, so that such an interview gives a
  // spinner and not a change of page.
  if (loading.kind === 'loaded' && loading.interview.accessVersion !== lockVersion) return <FullSpinner />;
  if (!account || !draftId) return <Redirect href="/" />;
  const { user_id: userId } = account;
  if (!isUnlocked(userId)) return <Redirect href={{ pathname: '/unlock', params: { userId } }} />;
  const leave = () => goBack(router, account);
  if (loading.kind === 'blocked') {
    const action = { label: t('refresh'), onPress: refresh };
    return <MessageView message={loading.message} action={action} onCancel={leave} />;
  }
  if (loading.kind === 'loading') return <FullSpinner />;
  // `load` becomes the key below. `Interview` copies what it is given into its state once, so
  // without a new key a fresh load would leave the old interview on the screen.
  const { interview, load } = loading;
  if (interview.readOnlyData) return <ReadOnlyView interview={interview} onCancel={leave} />;
  return (
    <Interview
      key={load}
      {...{ account, draftId, loaded: interview, locale, setLocale, isTraining, currentLockVersion }}
    />
  );
}

interface InterviewProps {
  account: AccountRecord;
  draftId: string;
  loaded: LoadedInterview;
  locale: string;
  setLocale: (locale: string) => void;
  isTraining: boolean;
  /** A form from before a lock must not write after it. */
  currentLockVersion: RefObject<number>;
}

/** One loaded interview; every new load begins with a new one. */
function Interview({ account, draftId, loaded, locale, setLocale, isTraining, currentLockVersion }: InterviewProps) {
  const { user_id: userId } = account;
  // Starts as the loaded interview and then goes its own way: the consent steps and a change of
  // language replace it here, without a new load.
  const [interview, setInterview] = useState(loaded);
  const [note, setNote] = useState<SendErrorNote>();
  const [isNoteRead, setNoteRead] = useState(false);
  // Has three outcomes, told apart below: a string is the reason why the questionnaire can't be
  // shown, nothing means that it is still being prepared, and anything else is the questionnaire
  // to show.
  const display = useDisplayInstrument(userId, interview, locale);
  const saving = useInterviewSaving(account, interview, draftId, currentLockVersion);
  // Gets `saving` and `setInterview`, so that a decision on consent can act on the same saving and
  // the same interview as the questionnaire.
  const consent = useInterviewConsent({ userId, draftId, interview, setInterview, saving, setNote });
  const router = useRouter();
  const leave = () => goBack(router, account);

  async function switchLocale(next: string): Promise<void> {
    try {
      // What is still open in the form is finished before the interview is replaced. If that
      // fails, the error is reported and the old language stays, so that no answer is lost to the
      // switch.
      await saving.finishForm();
    } catch (error) {
      saving.report(error);
      return;
    }
    // The interview gets the language together with its translation version before `setLocale`
    // makes the screen follow.
    setInterview({ ...interview, config: { ...interview.config, ...translationChoice(interview, next) } });
    setLocale(next);
  }

  // The order of these views matters: a failure hides everything else, the questionnaire must be
  // displayable before consent is asked for, and the questions come only after consent is settled
  // and not refused.
  if (consent.failure) {
    const message =
      consent.failure instanceof StaleRefusalError
        ? inInterviewLanguage(locale, 'refusalRefreshFailed')
        : errorText(consent.failure);
    return <MessageView message={message} action={{ label: t('retry'), onPress: consent.retry }} onCancel={leave} />;
  }
  if (typeof display === 'string') {
    return <MessageView message={display || t('questionnaireLanguageUnavailable')} onCancel={leave} />;
  }
  if (!display) return <FullSpinner />;
  if (consent.isAsking) return <ConsentView {...{ consent, draftId, locale }} onLeave={leave} />;
  if (consent.state.kind === 'blocked') {
    return <MessageView title={t('consentHeading')} message={t('standaloneConsentUnavailable')} onCancel={leave} />;
  }
  if (consent.state.kind !== 'ready') return <FullSpinner />;
  // Is left through `saving.exit`, unlike the views above, which go back directly.
  if (consent.isRefused) return <RefusalView {...{ consent, locale }} onLeave={saving.exit} />;

  // Reading the note is remembered in this component only, so a new load shows it again if it is
  // still due.
  const intakeNote = isNoteRead ? '' : dueIntakeNote(interview);
  if (intakeNote) {
    const heading = t('beforeYouBegin');
    return (
      <Screen variant="immersive" title={heading}>
        <ConfirmDialog
          title={heading}
          message={welcomeMessage(intakeNote, heading)}
          confirmLabel={t('startQuestionnaire')}
          onConfirm={() => setNoteRead(true)}
          onCancel={leave}
        />
      </Screen>
    );
  }
  return (
    <Questionnaire
      {...{ account, draftId, interview, display, saving, consent, note, setNote, isTraining }}
      switchLocale={(next) => void switchLocale(next)}
    />
  );
}

/** The language with the version of its translation that the interview is to use. */
function translationChoice({ project, definition, standalone }: LoadedInterview, locale: string) {
  // For example, an interview pinned to version 3 in a project that is now at 4 gets no
  // translation version. Without a pin, the interview counts as current.
  const { instrument_version, translation_versions } = project.form_options;
  // Translations of the project's current questionnaire do not belong to an interview that was begun on another.
  const isOlder = definition.pin !== undefined && definition.pin.instrumentVersion !== instrument_version;
  // The project's own entry for the language comes first; the version that comes with the app is
  // asked for only in a standalone interview. Otherwise it stays undefined.
  const current = translation_versions?.[locale] ?? (standalone ? standaloneTranslationVersion(locale) : undefined);
  return { locale, translationVersion: isOlder ? undefined : current };
}
