/** The profiles on this phone, each with its next step. */
import { type Href, Redirect } from 'expo-router';
import { useEffect, useRef, useState } from 'react';
import { Text } from 'react-native';
import { useAppState } from '../app-state/appState';
import { icons } from '../kit/icons';
import { Button, TextLink } from '../kit/phone/phoneControls';
import { Card, ListRow, SeparatedRows } from '../kit/phone/phoneLists';
import { FullSpinner } from '../kit/phone/stateViews';
import { Screen, useUiStyles } from '../kit/phone/ui';
import { usePush } from '../kit/usePush';
import { t } from '../language/i18n';
import type { AccountRecord } from '../model/account';
import { homeRoute } from '../shell/navigation';
import { standaloneCounts } from '../standalone/adoption';
import { isUnlocked, openInterviewerDb } from '../store/db/interviewerDb';
import { projectLine } from './projectLine';

/** As with "Switch profile": whoever takes the phone next must not find the last user's interviews open. */
function useLockedPush() {
  const { lockNow } = useAppState();
  const push = usePush();
  return async (href: Href) => {
    // Navigation waits for the lock and doesn't happen when `lockNow` reports that it failed.
    if (await lockNow()) push(href);
  };
}

export function Home() {
  const { ready, device, accounts, slot, standaloneAvailable, switchSlot } = useAppState();
  const push = usePush();
  const lockedPush = useLockedPush();
  const styles = useUiStyles();
  // The demo is selected but no device is there. The effect below switches to the active slot,
  // with a spinner shown meanwhile.
  const strandedInDemo = ready && slot === 'demo' && !device;
  // Remembers that the switch was already requested, so a new `switchSlot` function doesn't
  // request it again while the state lasts. It is reset once the state ends, so a later occurrence
  // is handled too.
  const leaving = useRef(false);
  useEffect(() => {
    if (strandedInDemo && !leaving.current) switchSlot('active').catch(() => {});
    leaving.current = strandedInDemo;
  }, [strandedInDemo, switchSlot]);

  // The early returns must stay below all hooks, since React needs the same hooks on every render.
  // Deciding before the state is ready could redirect to enrolment on accounts that are not loaded
  // yet.
  if (!ready) return null;
  if (strandedInDemo) return <FullSpinner />;
  const standalone = accounts.find((account) => account.standalone);
  // Marks appear only when both kinds are present: one standalone and one server profile are both
  // marked, two server profiles are not.
  const isMixed = standalone !== undefined && accounts.some((account) => !account.standalone);
  // Without a device, only a standalone account keeps this page open; other accounts alone still
  // lead to enrolment.
  if (!device && !standalone) return <Redirect href="/enrol" />;
  // A session in the demo closes all pages of a standalone account; the phone's own settings lead to it.
  const settingsOf = !device && standalone && standaloneAvailable ? { userId: standalone.user_id } : {};
  return (
    <Screen title={t('accountsTitle')}>
      {device && <Text style={styles.muted}>{projectLine(device)}</Text>}
      {accounts.length === 0 ? (
        <Text style={styles.text}>{t('accountsEmpty')}</Text>
      ) : (
        <Card grouped>
          <SeparatedRows icon={isMixed}>
            {accounts.map((account) => (
              <ProfileRow key={account.user_id} account={account} enrolled={device !== undefined} marked={isMixed} />
            ))}
          </SeparatedRows>
        </Card>
      )}
      {device ? (
        <Button label={t('addInterviewer')} onPress={() => void lockedPush('/sign-in')} />
      ) : (
        <Button label={t('standaloneEnrol')} onPress={() => push('/enrol')} />
      )}
      <TextLink label={t('settings')} onPress={() => push({ pathname: '/settings', params: settingsOf })} />
    </Screen>
  );
}

/**
 * The order sets the precedence: a profile that is signed out and also needs a new sign-in reads
 * as signed out. Whether it is open matters only when no flag is set.
 */
function stateKey({ signed_out, access_removed, needs_sign_in }: AccountRecord, open: boolean): string {
  if (signed_out) return 'signedOutKept';
  if (access_removed) return 'accessRemovedKept';
  if (needs_sign_in) return 'signInAgain';
  return open ? 'unlockedState' : 'locked';
}

interface ProfileRowProps {
  account: AccountRecord;
  /** The phone belongs to a server, to which a standalone account's records could go. */
  enrolled: boolean;
  /** Shows whether the profile has a server: the same person may have one with and one without. */
  marked?: boolean | undefined;
}

export function ProfileRow({ account, enrolled, marked = false }: ProfileRowProps) {
  const { user_id: userId, signed_out: signedOut } = account;
  const push = usePush();
  const lockedPush = useLockedPush();
  const open = isUnlocked(userId);
  // Counting opens the profile's own database, so it is asked only for an unlocked profile. It
  // also needs a standalone account and an enrolled phone.
  const unsent = useUnsentCount(userId, enrolled && account.standalone === true && open);
  // A signed-out profile gets no extra link, because pressing its row already leads to the sign-in
  // page.
  const signInAgain = account.needs_sign_in && !signedOut;
  // An open profile is entered directly. For any other, the phone is locked first, so moving to a
  // different profile closes the one in use.
  const go = (pathname: '/sign-in' | '/unlock' | ReturnType<typeof homeRoute>) => {
    const href = { pathname, params: { userId } };
    if (open) push(href);
    else void lockedPush(href);
  };
  const state = t(stateKey(account, open));
  // A count of 0 shows no badge, which also covers a count still loading or one that failed.
  const count = unsent ? t('syncUnsentScoped', { count: unsent }) : undefined;
  // On screen the kind is shown only by an icon, so the accessibility label carries it in words.
  // When there is no mark, the value is falsy and is filtered out there.
  const kind = marked && account.standalone && t('profileStandalone');
  return (
    <ListRow
      emphasis
      icon={marked ? icons[account.standalone ? 'phoneOnly' : 'onlineCases'] : undefined}
      accessibilityLabel={[account.name, kind, state, count].filter(Boolean).join(', ')}
      label={account.name}
      secondary={state}
      secondaryTone={account.access_removed && !signedOut ? 'destructive' : undefined}
      value={count}
      badge
      trailing={signInAgain ? <TextLink label={t('signInAgainAction')} onPress={() => go('/sign-in')} /> : undefined}
      onPress={() => go(signedOut ? '/sign-in' : open ? homeRoute(account) : '/unlock')}
    />
  );
}

/** Completed interviews of a standalone account that a server could take; 0 when that is not asked or not known. */
function useUnsentCount(userId: string, asked: boolean): number {
  const [count, setCount] = useState(0);
  useEffect(() => {
    // Clears the old number first, so a changed profile or one that has just been locked doesn't
    // keep showing it.
    setCount(0);
    if (!asked) return;
    // Belongs to this run of the effect alone. If the profile changes while its database is still
    // opening, the cleanup sets it and the late count is ignored instead of replacing the new one.
    let dropped = false;
    // A failure in opening or counting ends in the empty second handler, which leaves the count at
    // 0.
    openInterviewerDb(userId)
      .then((db) => standaloneCounts(db, ''))
      .then(
        ({ interviews }) => dropped || setCount(interviews),
        () => {},
      );
    return () => {
      dropped = true;
    };
  }, [userId, asked]);
  return count;
}
