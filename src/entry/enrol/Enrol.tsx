/** Where a phone begins: the ways to a project server, and the ones without it. */
import { useAppState } from '../../app-state/appState';
import { Field, Fields } from '../../kit/phone/Field';
import { Button, FieldLabel, PasswordInput, TextField, TextLink } from '../../kit/phone/phoneControls';
import { ErrorNotice } from '../../kit/phone/phoneLists';
import { Screen } from '../../kit/phone/ui';
import { t } from '../../language/i18n';
import { DeviceLimitChoice } from '../sign-in/DeviceLimitChoice';
import { IdentifierFields } from '../sign-in/IdentifierFields';
import { CodeAccepted, SignInCodeForm } from '../sign-in/SignInCodeForm';
import { useLockedFirst } from '../useLockedFirst';
import { EnrolMenu } from './EnrolMenu';
import { ChooseProject, ConfirmQr, ScanQr } from './EnrolQr';
import { FirstLanguage } from './FirstLanguage';
import { type Enrolment, useEnrol } from './useEnrol';

export function Enrol() {
  const { uiLocale, uiLocaleChosen, chooseUiLocale } = useAppState();
  const enrol = useEnrol();
  const { busy, mode, limitedPhones, redeemedPassword } = enrol;

  if (!useLockedFirst('/enrol')) return <Screen title={t('enrolTitle')} />;
  // The language has changed at once; a choice that could not be stored is asked for again at the next start.
  if (!uiLocaleChosen) {
    return <FirstLanguage value={uiLocale} onChoose={(code) => void chooseUiLocale(code).catch(() => {})} />;
  }
  if (limitedPhones) {
    return (
      <DeviceLimitChoice phones={limitedPhones} busy={busy} onPick={enrol.replacePhone} onCancel={enrol.keepPhones} />
    );
  }
  if (enrol.projects) return <ChooseProject enrol={enrol} projects={enrol.projects} />;
  if (enrol.scanned) return <ConfirmQr enrol={enrol} scanned={enrol.scanned} />;
  if (mode === 'scan') return <ScanQr enrol={enrol} />;
  if (redeemedPassword !== undefined) {
    return (
      <CodeAccepted
        password={redeemedPassword}
        busy={busy}
        error={<ErrorNotice text={enrol.errorAt('accepted')} />}
        onContinue={enrol.continueWithCode}
        onCancel={() => enrol.open('menu')}
      />
    );
  }
  if (mode === 'code') {
    return (
      <SignInCodeForm
        fromPassword={enrol.fromPassword}
        identifierFields={<ServerAndIdentifier enrol={enrol} />}
        identifierReady={enrol.ready}
        code={enrol.code}
        onCodeChange={enrol.setCode}
        acceptTerms={enrol.termsAccepted}
        onAcceptTermsChange={enrol.setTermsAccepted}
        busy={busy}
        error={<ErrorNotice text={enrol.errorAt('redeem')} />}
        onSubmit={enrol.submitCode}
        onCancel={() => enrol.open('menu')}
      />
    );
  }
  return mode === 'manual' ? <ManualSignIn enrol={enrol} /> : <EnrolMenu enrol={enrol} />;
}

function ServerAndIdentifier({ enrol }: { enrol: Enrolment }) {
  return (
    <>
      <Field>
        <FieldLabel label={t('enrolServerAddress')} />
        <TextField
          accessibilityLabel={t('enrolServerAddress')}
          keyboardType="url"
          autoCapitalize="none"
          autoCorrect={false}
          spellCheck={false}
          editable={!enrol.busy}
          value={enrol.server}
          onChangeText={enrol.setServer}
        />
      </Field>
      <IdentifierFields identifier={enrol.identifier} busy={enrol.busy} onKindChange={enrol.clearError} />
    </>
  );
}

function ManualSignIn({ enrol }: { enrol: Enrolment }) {
  return (
    <Screen title={t('welcomeManualTitle')}>
      <Fields>
        <ServerAndIdentifier enrol={enrol} />
        <Field>
          <FieldLabel label={t('password')} />
          <PasswordInput
            accessibilityLabel={t('password')}
            autoComplete="current-password"
            editable={!enrol.busy}
            value={enrol.password}
            onChangeText={enrol.setPassword}
          />
        </Field>
      </Fields>
      <Button
        label={t('enrolManualSubmit')}
        loading={enrol.busy}
        disabled={!enrol.ready || enrol.password === ''}
        onPress={enrol.submitPassword}
      />
      <ErrorNotice text={enrol.errorAt('login')} />
      <TextLink label={t('cancel')} disabled={enrol.busy} onPress={() => enrol.open('menu')} />
    </Screen>
  );
}
