/** Registers a death, and corrects a registration. */
import { FormThemeContext } from '@corvelle/quellform/surface';
import { Redirect, useLocalSearchParams } from 'expo-router';
import { useState } from 'react';
import { useAppState } from '../app-state/appState';
import { RefusalPanel } from '../interview/RefusalPanel';
import { useStableAccount } from '../interview/useStableAccount';
import { ConfirmDialog } from '../kit/ConfirmDialog';
import { Button, TextLink } from '../kit/phoneControls';
import { Notice } from '../kit/phoneLists';
import { Row, Screen } from '../kit/ui';
import { t } from '../language/i18n';
import type { AccountRecord } from '../model/account';
import { randomUUID } from '../platform/crypto';
import { showAlert } from '../platform/dialogs';
import { useWhoFormTheme } from '../shell/formTheme';
import { routeParam } from '../shell/navigation';
import { SkeletonCards } from '../shell/stateViews';
import { isUnlocked } from '../store/interviewerDb';
import { gateMessage } from '../sync/collectionGate';
import { DeceasedCard, IdentifiersCard, InformantSection, NotesCard, PlaceCard, ProjectCard } from './RegisterCards';
import type { FormProps } from './RegisterFields';
import { hasContent } from './registrationFields';
import { isInterviewPlace } from './registrationPlaces';
import type { RegistrationRoute } from './registrationSession';
import { informantRules } from './registrationState';
import { useClosedGate } from './useClosedGate';
import { useRegistration } from './useRegistration';

/**
 * The route parameters handed on to useRegistration. The user id is not among them, because it
 * picks the account first.
 */
const PARAMS = ['projectId', 'clientDeathId', 'deathId', 'registrationSource', 'registrationCursor'] as const;

/**
 * Lets the form mount only after three checks, in this order: the account exists, collection is
 * allowed where the route names a clientDeathId, and the account is unlocked. Each check that
 * fails redirects instead.
 */
export function Register() {
  const given = useLocalSearchParams();
  const { accounts } = useAppState();
  const userId = routeParam(given, 'userId');
  const route: RegistrationRoute = Object.fromEntries(PARAMS.map((name) => [name, routeParam(given, name)]));
  const found = accounts.find(({ user_id }) => user_id === userId);
  const account = useStableAccount(found);
  if (!account) return <Redirect href="/" />;
  // Reads the access from the current entry in the accounts list, not from what useStableAccount
  // returned; a missing entry counts as no access. A route without a clientDeathId goes on to the
  // form, which can show the notice of a closed gate.
  if (found?.collection_access !== true && route.clientDeathId) {
    return <Redirect href={{ pathname: '/worklist', params: { userId } }} />;
  }
  // Has to come before the form, whose useRegistration would otherwise run for a locked account.
  if (!isUnlocked(account.user_id)) return <Redirect href={{ pathname: '/unlock', params: { userId } }} />;
  // Used as the React key: when any of these four changes, the form is mounted anew, so entries
  // for one death can't carry over to another. The registration source and cursor are left out,
  // and a change in them alone keeps the form as it is.
  const visit = [userId, route.deathId, route.clientDeathId, route.projectId].join('|');
  return <RegistrationForm key={visit} account={account} route={route} />;
}

/**
 * Shows one of three screens: the refusal, a placeholder until the state is ready, or the cards.
 * All hooks stand above the first return, as React needs them to run in the same order on every
 * render.
 */
function RegistrationForm({ account, route }: { account: AccountRecord; route: RegistrationRoute }) {
  const form = useRegistration(account, route);
  const theme = useWhoFormTheme();
  const { state, session, actions, leaving } = form;
  const { ready, message, places, saved, consent } = state;
  const gate = useClosedGate(state, session.mode);
  const informant = informantRules(state, session.mode);
  const title = t('registerDeath');
  const notice = message !== '' && <Notice tone="error">{message}</Notice>;

  // Checked before readiness, so a refusal takes the place of the whole form. Clearing the consent
  // on that screen brings the form back.
  if (consent?.envelope.decision === 'refused') return <RefusalScreen form={form} />;
  // An error message replaces the skeleton, which would otherwise suggest that loading still goes
  // on.
  if (!ready) {
    return (
      <Screen title={title} scrollRef={form.scroll}>
        {notice || <SkeletonCards />}
      </Screen>
    );
  }

  // With several projects the card stays after the choice, so that it can be changed. With one
  // project it shows only while none is chosen, and with none it is left out.
  const needsProject = places.projects.length > 1 || (places.projects.length === 1 && !state.projectId);
  const cards = { form, informant };
  return (
    <Screen title={title} scrollRef={form.scroll} footer={!state.readOnly && <SaveButtons form={form} />}>
      <FormThemeContext value={theme}>
        {saved && <Notice tone="success">{t('registrationSaved')}</Notice>}
        {gate && <Notice tone="warning">{gateMessage(gate)}</Notice>}
        {session.mode === 'new' && needsProject && <ProjectCard form={form} />}
        <DeceasedCard {...cards} />
        <PlaceCard {...cards} />
        <IdentifiersCard {...cards} />
        <InformantSection {...cards} />
        <NotesCard {...cards} />
        {leaving && (
          <ConfirmDialog
            destructive
            title={t('discardChangesTitle')}
            message={t('discardChangesMessage')}
            confirmLabel={t('discard')}
            cancelLabel={t('stay')}
            onConfirm={leaving.discard}
            onCancel={leaving.stay}
          />
        )}
        {notice}
        {state.ageQuestion && <AgeQuestion form={form} startAfter={state.ageQuestion.startAfter} />}
        {session.mode === 'new' && hasContent(state.fields) && (
          <TextLink
            tone="destructive"
            label={t('discard')}
            disabled={state.saving}
            onPress={() => confirmDiscard(() => void actions.discard())}
          />
        )}
      </FormThemeContext>
    </Screen>
  );
}

/**
 * Discards only from the destructive button; cancelling leaves the registration untouched.
 */
function confirmDiscard(discard: () => void): void {
  showAlert(t('discard'), t('registrationDiscardConfirm'), [
    { text: t('cancel'), style: 'cancel' },
    { text: t('discard'), style: 'destructive', onPress: discard },
  ]);
}

/**
 * The second button saves with true as first argument. It is offered only outside server mode, and
 * only for a target that isInterviewPlace accepts.
 */
function SaveButtons({ form }: FormProps) {
  const { state, session, actions } = form;
  const { db, target, saving, ageQuestion, known } = state;
  // Saving needs an open database and a chosen target. While the age question stands, its own
  // buttons decide, so both of these are off.
  const isOff = !db || !target || ageQuestion !== undefined;
  return (
    <>
      <Button label={t('save')} disabled={isOff} loading={saving} onPress={() => void actions.save()} />
      {session.mode !== 'server' && target && isInterviewPlace(target, known) && (
        <Button
          kind="secondary"
          label={t('registerSaveStart')}
          disabled={isOff || saving}
          onPress={() => void actions.save(true)}
        />
      )}
    </>
  );
}

/**
 * Confirming saves again with the startAfter that the question carries, so a save that was to go
 * on to the interview still does; the second argument marks the age as confirmed. Cancelling
 * clears the question, which turns the normal save buttons on again.
 */
function AgeQuestion({ form, startAfter }: FormProps & { startAfter: boolean }) {
  const { saving } = form.state;
  return (
    <Notice
      tone="warning"
      action={
        <Row>
          <Button
            kind="secondary"
            label={t('cancel')}
            disabled={saving}
            onPress={() => form.session.choose({ ageQuestion: undefined })}
          />
          <Button
            label={t('ageReviewSave')}
            loading={saving}
            onPress={() => void form.actions.save(startAfter, true)}
          />
        </Row>
      }
    >
      {t('ageReviewConfirm')}
    </Notice>
  );
}

/** The respondent refused where no interview can take it down: the registration itself tells the server. */
function RefusalScreen({ form }: FormProps) {
  const { uiLocale } = useAppState();
  // Made once per mounting, because the function itself is passed and not its result. Pressing
  // save again after a failure therefore sends the same id; going back to the consent and refusing
  // anew makes another.
  const [refusalId] = useState(randomUUID);
  const { state, session, actions } = form;
  const { refusal, saving, message } = state;
  return (
    <Screen title={t('registerDeath')}>
      <RefusalPanel
        locale={uiLocale}
        age={refusal.age}
        sex={refusal.sex}
        busy={saving}
        onAge={(age) => session.change({ refusal: { ...refusal, age } })}
        onSex={(sex) => session.change({ refusal: { ...refusal, sex } })}
        onSave={() => void actions.saveRefusal(refusalId)}
        onChangeConsent={() => session.choose({ consent: undefined })}
        onNew={actions.leave}
      />
      {message !== '' && <Notice tone="error">{message}</Notice>}
    </Screen>
  );
}
