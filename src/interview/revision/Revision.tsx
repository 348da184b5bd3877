/** The interviewer revises a submitted interview on the phone; the next sync sends the revision. */
import { Redirect, useLocalSearchParams, useRouter } from 'expo-router';
import { useEffect } from 'react';
import { ActivityIndicator, Text } from 'react-native';
import { useAppState } from '../../app-state/appState';
import { goHome, RedirectHome } from '../../app-state/goHome';
import { useAccount } from '../../app-state/useAccount';
import { useUnlocked } from '../../app-state/useUnlocked';
import { Button, ErrorText } from '../../kit/phone/phoneControls';
import { FullSpinner } from '../../kit/phone/stateViews';
import { Row, Screen, useUiStyles } from '../../kit/phone/ui';
import { useAction } from '../../kit/useAction';
import { t } from '../../language/i18n';
import { type IsCurrent, useLatest } from '../../lib/useLatest';
import { useLoad } from '../../lib/useLoad';
import { isSessionEnd } from '../../model/errors';
import type { RevisionRow } from '../../model/revision';
import { mergeChanges } from '../../model/revisionVersions';
import { showAlert } from '../../platform/dialogs';
import { goBack } from '../../shell/goBack';
import { routeParam } from '../../shell/navigation';
import { discardRevision } from '../../sync/drafts/revisions';
import {
  canReviseAgain,
  type EditableRevision,
  makeEditable,
  type OpenRevision,
  openRevision,
  type RevisionTarget,
} from './openRevision';
import { RevisionEditor } from './RevisionEditor';
import { changedTwiceText } from './revisionBase';
import { translateRevision } from './revisionDisplay';
import { attentionMessage, loadFailureMessage } from './revisionMessages';

export function Revision() {
  const { lockVersion, holdRefresh } = useAppState();
  const router = useRouter();
  const params = useLocalSearchParams();
  const [userId = '', draftId, projectId, siteId, vaSid] = ['userId', 'draftId', 'projectId', 'siteId', 'vaSid'].map(
    (name) => routeParam(params, name),
  );
  const account = useAccount(userId);
  const isUnlocked = useUnlocked(userId);
  useEffect(holdRefresh, [holdRefresh]);

  if (!account) return <RedirectHome />;
  if (!isUnlocked) return <Redirect href={{ pathname: '/unlock', params: { userId } }} />;
  if (!draftId || !projectId) return <FullSpinner />;
  return (
    <OneRevision
      // Nothing that was loaded before a lock is used after it.
      key={[lockVersion, userId, draftId, projectId, siteId, vaSid].join('|')}
      target={{ userId, draftId, projectId, siteId, vaSid }}
      onLeave={() => goBack(router, account)}
    />
  );
}

function useRevisionLoading(target: RevisionTarget) {
  const { reload, chooseUiLocale } = useAppState();
  const router = useRouter();
  const { userId } = target;

  /** Without a session there is nothing to retry here. */
  const orGoHome =
    <Data,>(load: (isCurrent: IsCurrent) => Promise<Data>) =>
    async (isCurrent: IsCurrent) => {
      try {
        return await load(isCurrent);
      } catch (error) {
        if (isSessionEnd(error) && isCurrent()) {
          await reload();
          if (isCurrent()) goHome(router);
        }
        throw error;
      }
    };

  const options = { errorText: loadFailureMessage };
  const opening = useLoad(
    [],
    orGoHome((isCurrent) => openRevision(target, isCurrent)),
    options,
  );
  const editable = opening.data?.instrument && opening.data;
  const preparing = useLoad(
    editable ? [editable] : null,
    orGoHome(async (isCurrent) => {
      if (!editable) return undefined;
      const display = await translateRevision(userId, editable);
      if (isCurrent()) await chooseUiLocale(display.locale).catch(() => {});
      return display;
    }),
    options,
  );
  return { opening, preparing, editable };
}

interface RevisionProps {
  target: RevisionTarget;
  onLeave: () => void;
}

function OneRevision({ target, onLeave }: RevisionProps) {
  const { opening, preparing, editable } = useRevisionLoading(target);
  const failure = opening.error ?? preparing.error;
  const home = <Button kind="secondary" label={t('home')} onPress={onLeave} />;

  if (failure) {
    return (
      <Screen title={t('revisionTitle')}>
        <ErrorText text={failure.text} />
        <Button label={t('refresh')} onPress={() => void opening.reload()} />
        {home}
      </Screen>
    );
  }
  if (!opening.data || opening.loading) return <FullSpinner />;
  if (!editable) {
    return <Refused {...{ target, onLeave }} open={opening.data} onReopened={(next) => opening.update(() => next)} />;
  }
  if (!preparing.data) {
    return (
      <Screen title={t('revisionTitle')}>
        <ActivityIndicator accessibilityLabel={t('loading')} />
        {home}
      </Screen>
    );
  }
  return (
    <RevisionEditor
      userId={target.userId}
      open={editable}
      display={preparing.data}
      onLeave={onLeave}
      onUnreadable={(error) => void preparing.loadWith(() => Promise.reject(error))}
    />
  );
}

/** Where the interviewer's own changes go over those that others have made meanwhile. */
async function overruledText(
  userId: string,
  { original_answers: begun, envelope }: RevisionRow,
  next: EditableRevision,
) {
  const { original_answers: newer } = next.row;
  const both = begun && newer ? mergeChanges(begun, envelope.data, newer).both : [];
  if (both.length === 0) return '';
  const display = await translateRevision(userId, next).catch(() => undefined);
  return changedTwiceText(both, display ?? { instrument: next.instrument, locale: next.config.locale });
}

interface RefusedProps extends RevisionProps {
  open: OpenRevision;
  onReopened: (open: OpenRevision) => void;
}

/** Why the server did not take the revision. Its answers stay on the phone until the interviewer discards them. */
function Refused({ target, open, onLeave, onReopened }: RefusedProps) {
  const styles = useUiStyles();
  const action = useAction();
  const latest = useLatest();
  const { db, row, reason } = open;
  const why = attentionMessage(row.refusal_code);

  async function revise(): Promise<void> {
    const isCurrent = latest.watch();
    const next = await makeEditable(target.userId, open, isCurrent);
    const text = await overruledText(target.userId, row, next);
    if (!isCurrent()) return;
    const goOn = () => onReopened(next);
    if (text) showAlert(t('revisionTitle'), text, [{ text: t('ok'), onPress: goOn }], false);
    else goOn();
  }
  async function discard(): Promise<void> {
    const isCurrent = latest.watch();
    await discardRevision(db, row.draft_id);
    if (isCurrent()) onLeave();
  }
  const askToDiscard = () =>
    showAlert(t('revisionTitle'), why, [
      { text: t('cancel'), style: 'cancel' },
      {
        text: t('discard'),
        style: 'destructive',
        onPress: () => void action.attempt(discard, () => t('revisionRetry')),
      },
    ]);

  return (
    <Screen title={t('revisionTitle')}>
      <ErrorText text={why} />
      {reason && <Text style={styles.text}>{t('refusalNotAccepted', { reason })}</Text>}
      {action.message !== '' && <Text style={styles.muted}>{action.message}</Text>}
      <Row>
        <Button kind="secondary" label={t('home')} onPress={onLeave} />
        {canReviseAgain(row) && (
          <Button
            label={t('reviseInterview')}
            loading={action.busy}
            onPress={() => void action.attempt(revise, loadFailureMessage)}
          />
        )}
        <Button kind="danger" label={t('discard')} disabled={action.busy} onPress={askToDiscard} />
      </Row>
    </Screen>
  );
}
