/*
 * Asks for the final go-ahead before an account is deleted, and chooses its wording from the
 * unsent count and from whether the account is standalone. A positive count on an account that
 * isn't standalone leaves only a refusal and the cancel button. In the other cases the delete
 * button appears, and the state passed in carries out the deletion and supplies the busy flag and
 * the error text. Only the typed word is kept here.
 */
import { useState } from 'react';
import { Text } from 'react-native';
import { Button } from '../../kit/phone/phoneControls';
import { ErrorNotice, Notice } from '../../kit/phone/phoneLists';
import { Screen, useUiStyles } from '../../kit/phone/ui';
import { t } from '../../language/i18n';
import type { AccountRecord } from '../../model/account';
import { TypedWord } from './TypedWord';
import { isWord } from './unlockRules';
import type { UnlockState } from './useUnlock';

interface ConfirmDeletionProps {
  account: AccountRecord;
  /** Items that were not sent; null when nobody can tell. */
  unsent: number | null;
  state: UnlockState;
}

/** The last question before a profile leaves the phone; while work waits to be sent, it stays. */
export function ConfirmDeletion({ account: { name, standalone }, unsent, state }: ConfirmDeletionProps) {
  const styles = useUiStyles();
  const [typed, setTyped] = useState('');
  const word = t('profileDeleteWord');
  // Without a server nothing ever gets sent, and waiting for that would keep the profile for good.
  const losesOnlyCopy = standalone === true && Boolean(unsent);
  // With 0 unsent items one press is enough. With null, or with 3 items on a standalone account,
  // the word must be typed first. With 3 items on another account this is false, but the delete
  // button isn't rendered then.
  const mustType = unsent === null || losesOnlyCopy;
  // The test on unsent treats 0 and null alike, so both reach the delete branch, where null gets
  // its own text.
  return (
    <Screen title={t('profileDeleteTitle')}>
      <Text style={styles.headline}>{name}</Text>
      {unsent && !losesOnlyCopy ? (
        <Notice tone="error" testID="profile-delete-refused">
          {t('profileDeleteUnsent', { count: unsent })}
        </Notice>
      ) : (
        <>
          {losesOnlyCopy ? (
            <Notice tone="error">{t('profileDeleteOnlyCopy', { count: unsent })}</Notice>
          ) : (
            <Text style={styles.text}>{t(unsent === null ? 'profileDeleteBodyUnknown' : 'profileDeleteBody')}</Text>
          )}
          {unsent !== null && state.losesCoding && <Notice tone="warning">{t('profileDeleteCoding')}</Notice>}
          {mustType && (
            <TypedWord word={word} value={typed} onChange={setTyped} testID="profile-delete-confirm-input" />
          )}
          <ErrorNotice text={state.message} />
          <Button
            kind="danger"
            label={t('profileDeleteConfirm')}
            loading={state.busy}
            disabled={mustType && !isWord(typed, word)}
            onPress={() => state.confirmDeletion(unsent, mustType)}
            testID="profile-delete-confirm"
          />
        </>
      )}
      <Button kind="secondary" label={t('cancel')} disabled={state.busy} onPress={state.closeDeletion} />
    </Screen>
  );
}
