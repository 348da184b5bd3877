/** Follows up one registered death until its interview. */
import { Redirect, useLocalSearchParams } from 'expo-router';
import { Text } from 'react-native';
import { useAccount } from '../../app-state/useAccount';
import { useStableAccount } from '../../app-state/useStableAccount';
import { heading } from '../../kit/accessibility';
import { Button } from '../../kit/phone/phoneControls';
import { Notice } from '../../kit/phone/phoneLists';
import { SkeletonCards } from '../../kit/phone/stateViews';
import { Screen, useUiStyles } from '../../kit/phone/ui';
import { t } from '../../language/i18n';
import type { AccountRecord } from '../../model/account';
import { holdOf } from '../../model/draftHolds';
import { useIsOffline } from '../../server/network';
import { routeParam } from '../../shell/navigation';
import { isUnlocked } from '../../store/db/interviewerDb';
import { ActionArea, CaseSection, type PartProps, QueuedAction, RegistrationSection } from './CaseParts';
import { canStart, isBegunElsewhere } from './caseActionRules';
import type { CaseRoute } from './caseActions';
import { useCase } from './useCase';

/**
 * Lets the follow-up through only for a known account whose database is unlocked; without an
 * account it leads to the start page, and with a locked one to `/unlock`. `FollowUp` is a
 * component of its own so that `useCase` first runs after both checks have passed.
 */
export function Case() {
  const given = useLocalSearchParams();
  const userId = routeParam(given, 'userId');
  const account = useStableAccount(useAccount(userId));
  if (!account) return <Redirect href="/" />;
  if (!isUnlocked(account.user_id)) return <Redirect href={{ pathname: '/unlock', params: { userId } }} />;
  const route = {
    projectId: routeParam(given, 'projectId'),
    deathId: routeParam(given, 'deathId'),
    clientDeathId: routeParam(given, 'clientDeathId'),
  };
  return <FollowUp account={account} route={route} />;
}

/**
 * Calls `useCase` once and hands the same `view` to all the parts, so they agree on what is shown
 * and whether something is busy. A case, a registration or both may be there, and each gets its
 * own section.
 */
function FollowUp({ account, route }: { account: AccountRecord; route: CaseRoute }) {
  const styles = useUiStyles();
  const view = useCase(account, route);
  const { shown, message } = view;
  const { found, registration } = shown;
  const title = t('deathDetails');
  if (!found && !registration) {
    // The death is called missing only after loading has ended without a message. Otherwise a load
    // that failed, or one still running, would tell the user that there is no such death.
    const isMissing = shown.loaded && message === '';
    return (
      <Screen title={title} scrollRef={view.scroll}>
        {message !== '' && <Notice tone="error">{message}</Notice>}
        {isMissing && <Notice>{t('deathNotFound')}</Notice>}
        {!shown.loaded && <SkeletonCards />}
        <QueuedActions view={view} />
      </Screen>
    );
  }
  // `||` rather than `??`, so that an empty name in the case gives way to the one in the
  // registration. With neither, the heading is left out.
  const name = found?.deceased.name || registration?.fields.deceased_name;
  return (
    <Screen title={title} scrollRef={view.scroll}>
      {name ? (
        <Text {...heading(2)} style={styles.headline}>
          {name}
        </Text>
      ) : null}
      {found && <CaseSection view={view} found={found} />}
      {registration && <RegistrationSection view={view} registration={registration} />}
      <InterviewControl view={view} />
      <ActionArea view={view} />
      {message !== '' && (
        <Text accessibilityLiveRegion="polite" style={styles.text}>
          {message}
        </Text>
      )}
      <QueuedActions view={view} />
    </Screen>
  );
}

/**
 * Drawn in both branches of `FollowUp`, so queued actions stay visible even when neither case nor
 * registration was found.
 */
const QueuedActions = ({ view }: PartProps) =>
  view.shown.actions.map((action) => <QueuedAction key={action.client_id} view={view} action={action} />);

/**
 * Offers the button to start or resume, or else says in one notice why there is none.
 */
function InterviewControl({ view }: PartProps) {
  const offline = useIsOffline();
  const { shown, busy, startInterview } = view;
  const { found, draft, db } = shown;
  // A completed draft never gets the button, even where `canStart` would allow it; it falls
  // through to the notices below.
  if (canStart(shown) && draft?.completed !== 1) {
    const isElsewhere = isBegunElsewhere(shown);
    // An interview begun elsewhere counts as one to resume although this phone has no draft of it.
    // The notice above the button then tells why, in different words when offline.
    const label = t(draft || isElsewhere ? 'resumeInterview' : 'startInterview');
    return (
      <>
        {isElsewhere && <Notice>{t(offline ? 'interviewElsewhere' : 'interviewNotFetched')}</Notice>}
        <Button label={label} disabled={!db || busy} onPress={startInterview} />
      </>
    );
  }
  // With only a registration there is no case to explain, so nothing is said.
  if (!found) return null;
  // Completed and without an upload issue means ready to send. A completed draft with an issue
  // that `holdOf` has no text for is not waiting, and ends at `caseActionsUnavailable`.
  const isWaiting = draft?.completed === 1 && !draft.upload_issue;
  // In the words of the interviewer's list, where it can be sent or deleted.
  const heldKey = draft?.completed === 1 ? holdOf(draft.upload_issue)?.textKey : undefined;
  // The text of a hold goes before the other two; a draft that is not completed has neither
  // `heldKey` nor `isWaiting` and gets the last one.
  return <Notice>{t(heldKey ?? (isWaiting ? 'draftReady' : 'caseActionsUnavailable'))}</Notice>;
}
