/** Signs a user in on an enrolled phone, or proves an account's password for a step that needs it. */
import { useLocalSearchParams } from 'expo-router';
import type { ReactNode } from 'react';
import { Text } from 'react-native';
import { Field, Fields } from '../../kit/phone/Field';
import { Button, FieldLabel, PasswordInput, TextLink } from '../../kit/phone/phoneControls';
import { ErrorNotice, Notice } from '../../kit/phone/phoneLists';
import { Screen, useUiStyles } from '../../kit/phone/ui';
import { t } from '../../language/i18n';
import { routeParam } from '../../shell/navigation';
import { projectLine } from '../projectLine';
import { DeviceLimitChoice } from './DeviceLimitChoice';
import { IdentifierFields } from './IdentifierFields';
import { CodeAccepted, SignInCodeForm } from './SignInCodeForm';
import { type ProvenStep, type SignInState, useSignIn } from './useSignIn';

/**
 * Each name is also the route parameter that asks for the step with the value '1'. If several are
 * set, the first in this order wins, so 'recover' goes before 'resetPin'.
 */
const STEPS: readonly ProvenStep[] = ['recover', 'deleteProfile', 'resetPin'];

/**
 * Shows one view at a time, and the order of the tests is their precedence: the choice of phones,
 * the question about enrolling again, the redeemed password, and then the form named by `view`.
 * Both hooks run before the first return, as React needs the same hooks on every render.
 */
export function SignIn() {
  const params = useLocalSearchParams();
  const state = useSignIn({
    userId: routeParam(params, 'userId'),
    step: STEPS.find((name) => routeParam(params, name) === '1'),
  });
  const { busy } = state;
  // Handed to the code, forgotten-password and password forms alike. The identifier lives in
  // `state`, so these forms all edit the same one. A change of kind clears the message, which was
  // about the former entry.
  const identifierFields = (
    <IdentifierFields
      identifier={state.identifier}
      busy={busy}
      emailPlaceholder={t('emailPlaceholder')}
      onKindChange={state.clearMessage}
    />
  );
  // For the two views of `SignInCodeForm.tsx`, which take the error as an element; the password
  // forms below render their own.
  const error = <ErrorNotice text={state.message} />;

  if (state.phones) {
    return (
      <DeviceLimitChoice phones={state.phones} busy={busy} onPick={state.replacePhone} onCancel={state.closePhones} />
    );
  }
  if (state.asksToReEnrol) return <ReEnrol state={state} />;
  // Tested before `view`, so that the password shows whichever form was open when the code was
  // redeemed.
  if (state.redeemedPassword) {
    return (
      <CodeAccepted
        password={state.redeemedPassword}
        busy={busy}
        error={error}
        onContinue={state.continueWithCode}
        onCancel={state.dropRedeemed}
      />
    );
  }
  if (state.view === 'code') {
    return (
      <SignInCodeForm
        identifierFields={identifierFields}
        identifierReady={state.identifier.ready}
        code={state.code}
        onCodeChange={state.setCode}
        acceptTerms={state.termsAccepted}
        onAcceptTermsChange={state.setTermsAccepted}
        busy={busy}
        error={error}
        onSubmit={state.submitCode}
        onCancel={() => state.show('form')}
      />
    );
  }
  // The password form is the fallback for each `view` other than 'code' and 'forgot'; the cancel
  // links of those two lead back to it with 'form'.
  return state.view === 'forgot' ? (
    <ForgotPassword state={state}>{identifierFields}</ForgotPassword>
  ) : (
    <PasswordForm state={state}>{identifierFields}</PasswordForm>
  );
}

/**
 * `children` is optional because `ReEnrol` shares these props but asks for no identifier.
 */
interface ViewProps {
  state: SignInState;
  /** The fields for who signs in. */
  children?: ReactNode;
}

/**
 * The button needs a ready identifier and a password that is not empty. The password is not
 * trimmed here, so a single space counts as one. In the demo the links to the code form and the
 * forgotten-password form are left out.
 */
function PasswordForm({ state, children }: ViewProps) {
  const styles = useUiStyles();
  const { busy, device, account } = state;
  return (
    <Screen title={t('signInTitle')}>
      {device?.project_id ? <Text style={styles.muted}>{projectLine(device)}</Text> : null}
      {account && <Text style={styles.text}>{t('signInAgainAs', { name: account.name })}</Text>}
      <Fields>
        {children}
        <Field>
          <FieldLabel label={t('password')} />
          <PasswordInput
            accessibilityLabel={t('password')}
            autoComplete="current-password"
            editable={!busy}
            value={state.password}
            onChangeText={state.setPassword}
          />
        </Field>
      </Fields>
      <ErrorNotice text={state.message} />
      <Button
        label={t('signIn')}
        loading={busy}
        disabled={!state.identifier.ready || state.password === ''}
        onPress={state.submit}
      />
      {!state.inDemo && (
        <>
          <TextLink label={t('redeemCode')} disabled={busy} onPress={() => state.show('code')} />
          <TextLink label={t('forgotPassword')} disabled={busy} onPress={() => state.show('forgot')} />
        </>
      )}
    </Screen>
  );
}

/**
 * The server's answer appears as a notice while the form stays, so the request can be sent again.
 * From then on the link says 'back' instead of 'cancel', as the request has already gone out; its
 * target is the same.
 */
function ForgotPassword({ state, children }: ViewProps) {
  const styles = useUiStyles();
  const { busy, serverMessage } = state;
  return (
    <Screen title={t('forgotPassword')}>
      <Text style={styles.muted}>{t('forgotPasswordIntro')}</Text>
      <Fields>{children}</Fields>
      {serverMessage ? <Notice>{serverMessage}</Notice> : null}
      <ErrorNotice text={state.message} />
      <Button
        label={t('forgotPasswordSend')}
        loading={busy}
        disabled={!state.identifier.ready}
        onPress={state.submitForgot}
      />
      <TextLink label={t(serverMessage ? 'back' : 'cancel')} onPress={() => state.show('form')} />
    </Screen>
  );
}

/**
 * Enrolling again starts only with the button. Cancelling is disabled while that work runs, so
 * that the question is not closed halfway.
 */
function ReEnrol({ state }: ViewProps) {
  const styles = useUiStyles();
  return (
    <Screen title={t('notEnrolledTitle')}>
      <Text style={styles.text}>{t('notEnrolledBody')}</Text>
      <Button label={t('notEnrolledConfirm')} loading={state.busy} onPress={state.reEnrol} />
      <TextLink label={t('cancel')} disabled={state.busy} onPress={state.closeReEnrolment} />
    </Screen>
  );
}
