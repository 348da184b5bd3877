/** The public demo: a new account that anyone may have, or one made before. */
import { Text } from 'react-native';
import { Checkbox } from '../../kit/choices';
import { Field, Fields } from '../../kit/phone/Field';
import { Button, FieldHint, FieldLabel, PasswordInput, TextField } from '../../kit/phone/phoneControls';
import { Notice } from '../../kit/phone/phoneLists';
import { Screen, useUiStyles } from '../../kit/phone/ui';
import { t } from '../../language/i18n';
import { DeviceLimitChoice } from '../sign-in/DeviceLimitChoice';
import { useLockedFirst } from '../useLockedFirst';
import { progressText } from './demoRules';
import { useDemo } from './useDemo';

export function Demo() {
  const demo = useDemo();
  const styles = useUiStyles();
  if (!useLockedFirst('/demo')) return <Screen title={t('demoTitle')} />;
  if (demo.phones) {
    return <DeviceLimitChoice phones={demo.phones} busy={demo.busy} onPick={demo.submit} onCancel={demo.closePhones} />;
  }
  return (
    <Screen title={t('demoTitle')}>
      <Text style={styles.text}>{t('demoIntro')}</Text>
      <Notice tone="warning">{t('demoNotice')}</Notice>
      {demo.mode === 'choose' ? (
        <>
          <Button label={t('demoCreateAccount')} onPress={() => demo.setMode('create')} />
          <Button kind="secondary" label={t('demoHaveAccount')} onPress={() => demo.setMode('existing')} />
          <Button kind="secondary" label={t('cancel')} onPress={demo.leave} />
        </>
      ) : (
        <AccountForm demo={demo} />
      )}
    </Screen>
  );
}

function AccountForm({ demo }: { demo: ReturnType<typeof useDemo> }) {
  const styles = useUiStyles();
  const { busy, progress, error } = demo;
  const creating = demo.mode === 'create';
  const passwordField = { editable: !busy, autoComplete: creating ? 'new-password' : 'current-password' } as const;
  return (
    <>
      <Fields>
        <Field>
          <FieldLabel label={t('demoUsername')} />
          <TextField
            accessibilityLabel={t('demoUsername')}
            autoCapitalize="none"
            autoCorrect={false}
            autoComplete="username"
            editable={!busy}
            value={demo.username}
            onChangeText={demo.setUsername}
          />
          {creating && <FieldHint>{t('demoUsernameHint')}</FieldHint>}
        </Field>
        <Field>
          <FieldLabel label={t('password')} />
          <PasswordInput
            {...passwordField}
            accessibilityLabel={t('password')}
            value={demo.password}
            onChangeText={demo.setPassword}
          />
          {creating && <FieldHint>{t('demoPasswordHint')}</FieldHint>}
        </Field>
        {creating && (
          <Field>
            <FieldLabel label={t('demoConfirmPassword')} />
            <PasswordInput
              {...passwordField}
              accessibilityLabel={t('demoConfirmPassword')}
              value={demo.confirm}
              onChangeText={demo.setConfirm}
            />
          </Field>
        )}
      </Fields>
      {creating && (
        <>
          <Text style={styles.text}>{t('demoNoReset')}</Text>
          <Checkbox label={t('demoAccept')} checked={demo.accepted} disabled={busy} onChange={demo.setAccepted} />
        </>
      )}
      {progress && (
        <Text accessibilityRole="progressbar" style={styles.muted}>
          {progressText(progress)}
        </Text>
      )}
      {error ? <Notice tone="error">{error}</Notice> : null}
      <Button
        label={t(error ? 'demoTryAgain' : creating ? 'demoSubmitCreate' : 'demoSubmitExisting')}
        loading={busy}
        disabled={!demo.canSubmit}
        onPress={() => demo.submit()}
      />
      <Button kind="secondary" label={t('demoBack')} disabled={busy} onPress={() => demo.setMode('choose')} />
    </>
  );
}
