/** Redeeming a sign-in code: the form for the code, and the password that it gives, shown once. */
import type { ReactNode } from 'react';
import { Text } from 'react-native';
import { Field, Fields } from '../../kit/phone/Field';
import { Button, FieldLabel, TextField, TextLink, ThemedSwitch } from '../../kit/phone/phoneControls';
import { Card, ListRow, Notice } from '../../kit/phone/phoneLists';
import { monoFont, Screen, useUiStyles } from '../../kit/phone/ui';
import { t } from '../../language/i18n';
import { formatSignInCode, looksLikeSignInCode } from './signInCodes';

/**
 * The form keeps no state of its own: the caller holds the code, the identifier and the answer to
 * the terms.
 */
interface SignInCodeFormProps {
  /** The code was typed as a password and moved here. */
  fromPassword?: boolean | undefined;
  identifierFields: ReactNode;
  /**
   * Needed beside the fields, because the form cannot read from a ready-made element whether the
   * identifier is complete.
   */
  identifierReady: boolean;
  /**
   * Expected in its shown form, such as 'ABCD-EFGH': each edit passes through `formatSignInCode`
   * before it reaches `onCodeChange`.
   */
  code: string;
  onCodeChange: (code: string) => void;
  acceptTerms: boolean;
  onAcceptTermsChange: (accepted: boolean) => void;
  busy: boolean;
  error: ReactNode;
  onSubmit: () => void;
  onCancel: () => void;
}

/**
 * Submitting needs a ready identifier, a code of the right form and the accepted terms. The input
 * 'abcd' becomes 'ABCD' and leaves the button disabled, while '123456' becomes '1234-56' and is
 * enough. Correction, spell checking and autofill are off, because they could alter or replace the
 * characters of a code.
 */
export function SignInCodeForm({
  fromPassword = false,
  identifierFields,
  identifierReady,
  code,
  onCodeChange,
  acceptTerms,
  onAcceptTermsChange,
  busy,
  error,
  onSubmit,
  onCancel,
}: SignInCodeFormProps) {
  const styles = useUiStyles();
  return (
    <Screen title={t('redeemCode')}>
      {fromPassword ? (
        <Notice>{t('signInCodeFromPassword')}</Notice>
      ) : (
        <Text style={styles.muted}>{t('signInCodeIntro')}</Text>
      )}
      <Fields>
        {identifierFields}
        <Field>
          <FieldLabel label={t('signInCodeLabel')} />
          <TextField
            accessibilityLabel={t('signInCodeLabel')}
            style={{ fontFamily: monoFont }}
            placeholder="XXXX-XXXX"
            autoCapitalize="characters"
            autoCorrect={false}
            spellCheck={false}
            autoComplete="off"
            importantForAutofill="no"
            editable={!busy}
            value={code}
            onChangeText={(text) => onCodeChange(formatSignInCode(text))}
          />
        </Field>
      </Fields>
      <Text style={styles.muted}>{[t('termsConfidential'), t('termsNoSharing'), t('termsPurpose')].join(' ')}</Text>
      <Card grouped>
        <ListRow
          label={t('acceptTerms')}
          trailing={
            <ThemedSwitch
              accessibilityLabel={t('acceptTerms')}
              value={acceptTerms}
              onValueChange={onAcceptTermsChange}
              disabled={busy}
            />
          }
        />
      </Card>
      <Button
        label={t('signInCodeSubmit')}
        loading={busy}
        disabled={!identifierReady || !looksLikeSignInCode(code) || !acceptTerms}
        onPress={onSubmit}
      />
      {error}
      <TextLink label={t('cancel')} disabled={busy} onPress={onCancel} />
    </Screen>
  );
}

interface CodeAcceptedProps {
  password: string;
  busy: boolean;
  error: ReactNode;
  /**
   * Pressing the button is the user's word that the password is saved; nothing here verifies it.
   */
  onContinue: () => void;
  onCancel: () => void;
}

/**
 * The password is selectable, so that it can be copied before the user goes on. `error` has a
 * place here too: when continuing fails, the message appears below the button, and the password
 * stays visible for as long as the caller passes it. Cancelling is disabled while `busy` is set.
 */
export function CodeAccepted({ password, busy, error, onContinue, onCancel }: CodeAcceptedProps) {
  const styles = useUiStyles();
  return (
    <Screen title={t('enrolCodeAccepted')}>
      <Text style={styles.text}>{t('signInCodePasswordIntro')}</Text>
      <Card>
        <Text selectable style={[styles.headline, { fontFamily: monoFont, textAlign: 'center' }]}>
          {password}
        </Text>
      </Card>
      <Notice tone="warning">{t('signInCodePasswordKeep')}</Notice>
      <Button label={t('signInCodeSaved')} loading={busy} onPress={onContinue} />
      {error}
      <TextLink label={t('cancel')} disabled={busy} onPress={onCancel} />
    </Screen>
  );
}
