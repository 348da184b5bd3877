/** After a PIN was used: the offer of a quicker way to unlock, the phone's fingerprint sensor or its screen lock. */
import { useEffect } from 'react';
import { Text } from 'react-native';
import { Button, ErrorText } from '../../kit/phone/phoneControls';
import { useUiStyles } from '../../kit/phone/ui';
import { useAction } from '../../kit/useAction';
import { useBackWithin } from '../../kit/useBackWithin';
import { t } from '../../language/i18n';
import { deviceLockLevel } from '../../platform/biometrics';
import {
  biometricEnabled,
  biometricKind,
  enableBiometric,
  enableScreenLock,
  noteUnlockOffer,
  screenLockAvailable,
  screenLockEnabled,
  UNLOCK_OFFER_MAX,
  unlockOfferCount,
} from '../../store/db/unlockAids';

/** What the phone can do. */
export interface UnlockOptions {
  biometric: boolean;
  screenLock: boolean;
}

/** Null when there is nothing to offer, or the account was asked often enough. */
export async function pendingUnlockOffer(userId: string): Promise<UnlockOptions | null> {
  if ((await unlockOfferCount(userId)) >= UNLOCK_OFFER_MAX) return null;
  if ((await biometricEnabled(userId)) || (await screenLockEnabled(userId))) return null;
  const options = {
    // The secure store guards its items with strong biometrics only.
    biometric: (await deviceLockLevel()) === 'strong',
    screenLock: await screenLockAvailable(),
  };
  return options.biometric || options.screenLock ? options : null;
}

/** The text for the phone's kind of biometrics. */
export const biometricText = (key: string, kind: string): string => t(kind === 'fingerprint' ? key : `${key}_${kind}`);

export const useBiometricKind = (): string => biometricKind();

interface UnlockOfferProps {
  userId: string;
  /** The PIN that was just used. */
  pin: string;
  options: UnlockOptions;
  onDone: () => void;
}

export function UnlockOffer({ userId, pin, options, onDone }: UnlockOfferProps) {
  const styles = useUiStyles();
  const kind = useBiometricKind();
  const { busy, message, attempt } = useAction();
  useEffect(() => {
    noteUnlockOffer(userId).catch(() => {});
  }, [userId]);

  useBackWithin(() => busy || onDone());

  const turnOn = (enable: typeof enableScreenLock, prompt: string) =>
    attempt(
      () => enable(userId, pin, t(prompt)).then(onDone),
      () => t('unlockOptionFailed'),
    );

  return (
    <>
      <Text style={styles.text}>{biometricText('unlockOptionsOffer', kind)}</Text>
      {options.biometric && (
        <Button
          label={biometricText('biometricEnable', kind)}
          disabled={busy}
          onPress={() => void turnOn(enableBiometric, 'biometricPrompt')}
        />
      )}
      {options.screenLock && (
        <Button
          label={t('screenLockEnable')}
          disabled={busy}
          onPress={() => void turnOn(enableScreenLock, 'screenLockPrompt')}
        />
      )}
      <ErrorText text={message} />
      <Button kind="secondary" label={t('biometricSkip')} disabled={busy} onPress={onDone} />
    </>
  );
}
