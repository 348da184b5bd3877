/** Registers a death, and corrects a registration. */
import { FormThemeContext } from '@corvelle/quellform/surface';
import { Redirect, useLocalSearchParams } from 'expo-router';
import { type ReactNode, type RefObject, useMemo, useState } from 'react';
import { type ScrollViewInstance, StyleSheet, Text, View } from 'react-native';
import { useAppState } from '../../app-state/appState';
import { useAccount } from '../../app-state/useAccount';
import { useStableAccount } from '../../app-state/useStableAccount';
import { RefusalPanel } from '../../interview/consent/RefusalPanel';
import { ConfirmDialog } from '../../kit/ConfirmDialog';
import { Button, TextLink } from '../../kit/phone/phoneControls';
import { Card, Notice } from '../../kit/phone/phoneLists';
import { SkeletonCards } from '../../kit/phone/stateViews';
import { Row, Screen, useUiStyles } from '../../kit/phone/ui';
import { useWhoFormTheme } from '../../kit/theme/formTheme';
import { t } from '../../language/i18n';
import type { AccountRecord } from '../../model/account';
import { randomUUID } from '../../platform/crypto';
import { routeParam } from '../../shell/navigation';
import { isUnlocked } from '../../store/db/interviewerDb';
import { gateMessage } from '../../sync/reference/collectionGate';
import { confirmDiscard } from '../confirmDiscard';
import {
  DeceasedCard,
  IdentifiersCard,
  InformantSection,
  NotesCard,
  PlaceCard,
  ProjectCard,
  ProjectNote,
  SiteEntry,
} from './RegisterCards';
import type { FormProps } from './RegisterFields';
import { hasContent } from './registrationFields';
import { isInterviewPlace, placeToChoose } from './registrationPlaces';
import type { RegistrationRoute } from './registrationSession';
import { useClosedGate } from './useClosedGate';
import { usePiece, useRegistration } from './useRegistration';

const PARAMS = ['projectId', 'clientDeathId', 'deathId', 'registrationSource', 'registrationCursor'] as const;

export function Register() {
  const given = useLocalSearchParams();
  const userId = routeParam(given, 'userId');
  const route: RegistrationRoute = Object.fromEntries(PARAMS.map((name) => [name, routeParam(given, name)]));
  const found = useAccount(userId);
  const account = useStableAccount(found);
  if (!account) return <Redirect href="/" />;
  if (found?.collection_access !== true && route.clientDeathId) {
    return <Redirect href={{ pathname: '/worklist', params: { userId } }} />;
  }
  if (!isUnlocked(account.user_id)) return <Redirect href={{ pathname: '/unlock', params: { userId } }} />;
  const visit = [userId, route.deathId, route.clientDeathId, route.projectId].join('|');
  return <Visit key={visit} account={account} route={route} />;
}

function Visit({ account, route }: { account: AccountRecord; route: RegistrationRoute }) {
  const { form, scroll, onInformantLayout, isInFront, leaving } = useRegistration(account, route);
  const { session, actions } = form;
  const theme = useWhoFormTheme();
  const gate = useClosedGate(form);
  const ready = usePiece(form, (state) => state.ready);
  const opening = usePiece(form, (state) => state.opening);
  const message = usePiece(form, (state) => state.message);
  const saved = usePiece(form, (state) => state.saved);
  const saving = usePiece(form, (state) => state.saving);
  const readOnly = usePiece(form, (state) => state.readOnly);
  const isRefused = usePiece(form, ({ consent }) => consent?.envelope.decision === 'refused');
  const isBegun = usePiece(form, ({ fields }) => hasContent(fields));
  const needsProject = usePiece(form, ({ places: { projects }, projectId }) => projects.length > (projectId ? 1 : 0));
  const title = t('registerDeath');
  const openingNotice = opening !== '' && <Notice tone="error">{opening}</Notice>;

  const leaveQuestion = leaving && (
    <ConfirmDialog
      destructive
      title={t('discardChangesTitle')}
      message={t('discardChangesMessage')}
      confirmLabel={t('discard')}
      cancelLabel={t('stay')}
      onConfirm={leaving.discard}
      onCancel={leaving.stay}
    />
  );
  if (isRefused) {
    return (
      <RefusalScreen form={form} scroll={scroll}>
        {leaveQuestion}
      </RefusalScreen>
    );
  }
  if (!ready) {
    return (
      <Screen title={title} scrollRef={scroll}>
        {openingNotice || <SkeletonCards />}
      </Screen>
    );
  }
  return (
    <Screen title={title} scrollRef={scroll} footer={!readOnly && <SaveButtons form={form} />}>
      <FormThemeContext value={theme}>
        {openingNotice}
        {saved && <Notice tone="success">{t('registrationSaved')}</Notice>}
        {gate && <Notice tone="warning">{gateMessage(gate)}</Notice>}
        <ProjectNote form={form} />
        {session.mode === 'new' && needsProject && <ProjectCard form={form} />}
        <DeceasedCard form={form} />
        <PlaceCard form={form} isInFront={isInFront} />
        <IdentifiersCard form={form} />
        <View onLayout={onInformantLayout}>
          <InformantSection form={form} />
        </View>
        <NotesCard form={form} />
        {leaveQuestion}
        {message !== '' && <Notice tone="error">{message}</Notice>}
        <AgeQuestion form={form} />
        {session.mode === 'new' && isBegun && (
          <TextLink
            tone="destructive"
            label={t('discard')}
            disabled={saving}
            onPress={() => confirmDiscard(() => void actions.discard())}
          />
        )}
      </FormThemeContext>
    </Screen>
  );
}

function SaveButtons({ form }: FormProps) {
  const { session, actions } = form;
  const saving = usePiece(form, (state) => state.saving);
  const isOff = usePiece(form, (state) => !state.db || !state.target || state.ageQuestion !== undefined);
  const target = usePiece(form, (state) => state.target);
  const known = usePiece(form, (state) => state.known);
  const canStart = useMemo(() => target !== undefined && isInterviewPlace(target, known), [target, known]);
  const missing = usePiece(form, placeToChoose);
  const [isStarting, setStarting] = useState(false);
  const styles = useUiStyles();
  const save = (startAfter: boolean) => {
    setStarting(startAfter);
    void actions.save(startAfter);
  };
  return (
    <>
      {target === undefined && <Text style={[styles.muted, sheet.centred]}>{t(missing)}</Text>}
      <Row>
        <Button
          style={sheet.grow}
          label={t('save')}
          disabled={isOff || saving}
          loading={saving && !isStarting}
          onPress={() => save(false)}
        />
        {session.mode !== 'server' && canStart && (
          <Button
            kind="secondary"
            style={sheet.grow}
            label={t('registerSaveStart')}
            disabled={isOff || saving}
            loading={saving && isStarting}
            onPress={() => save(true)}
          />
        )}
      </Row>
    </>
  );
}

function AgeQuestion({ form }: FormProps) {
  const question = usePiece(form, (state) => state.ageQuestion);
  const saving = usePiece(form, (state) => state.saving);
  if (!question) return null;
  const buttons = (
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
        onPress={() => void form.actions.save(question.startAfter, true)}
      />
    </Row>
  );
  return (
    <Notice tone="warning" action={buttons}>
      {t('ageReviewConfirm')}
    </Notice>
  );
}

/** The respondent refused where no interview can take it down: the registration itself tells the server. */
function RefusalScreen({
  form,
  scroll,
  children,
}: FormProps & { scroll: RefObject<ScrollViewInstance | null>; children: ReactNode }) {
  const { uiLocale } = useAppState();
  const [refusalId] = useState(randomUUID);
  const { session, actions } = form;
  const refusal = usePiece(form, (state) => state.refusal);
  const saving = usePiece(form, (state) => state.saving);
  const message = usePiece(form, (state) => state.message);
  // A refusal is counted where it was met, so the place may have to be chosen after it.
  const [needsPlace] = useState(() => session.view().target === undefined);
  const missing = usePiece(form, (state) => (state.target ? undefined : placeToChoose(state)));
  const [isTried, setTried] = useState(false);
  return (
    <Screen title={t('registerDeath')} scrollRef={scroll}>
      {needsPlace && (
        <Card>
          <SiteEntry form={form} />
        </Card>
      )}
      <RefusalPanel
        locale={uiLocale}
        age={refusal.age}
        sex={refusal.sex}
        busy={saving}
        onAge={(age) => session.change({ refusal: { ...refusal, age } })}
        onSex={(sex) => session.change({ refusal: { ...refusal, sex } })}
        onSave={() => {
          setTried(true);
          void actions.saveRefusal(refusalId);
        }}
        onChangeConsent={() => session.choose({ consent: undefined })}
        onNew={actions.leave}
      />
      {children}
      {isTried && missing && <Notice tone="error">{t(missing)}</Notice>}
      {message !== '' && <Notice tone="error">{message}</Notice>}
    </Screen>
  );
}

const sheet = StyleSheet.create({ grow: { flexGrow: 1 }, centred: { textAlign: 'center' } });
