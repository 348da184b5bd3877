/** What waits on this phone and why, with the buttons that send it or fetch what is new. */
import { useRouter } from 'expo-router';
import { StyleSheet, Text, View } from 'react-native';
import { useAccount } from '../../app-state/useAccount';
import { heading } from '../../kit/accessibility';
import { BottomSheet, SheetRow } from '../../kit/phone/BottomSheet';
import { Button } from '../../kit/phone/phoneControls';
import { Notice } from '../../kit/phone/phoneLists';
import { OfflineNotice } from '../../kit/phone/stateViews';
import { useUiStyles } from '../../kit/phone/ui';
import { syncedText, useShell } from '../../kit/shellContext';
import { spacing, useTheme } from '../../kit/theme/theme';
import { t } from '../../language/i18n';
import { REVISION_OVERTAKEN } from '../../model/revision';
import type { UnsentItem } from '../../model/unsentWork';
import { isUnlocked } from '../../store/db/interviewerDb';
import { homeRoute, interviewsParams } from '../navigation';
import { unsentText } from './AccountSheet';

/**
 * Reads everything from the shell context and keeps no state of its own, so a recount elsewhere
 * shows here at once. It is open exactly while the context's sheet is 'sync'.
 */
export function SyncSheet() {
  const { sheet, userId, sync, closeSheet, sendNow, refreshNow } = useShell();
  const router = useRouter();
  const styles = useUiStyles();
  const account = useAccount(userId);
  const standalone = account?.standalone === true;
  const { work, busy, offline, result } = sync;
  // Needs a finished count. While work is null the answer is false, so Send now stays on offer
  // when the number of unsent items is unknown. Files count separately: 0 items with 1 unsent file
  // still leaves something to send.
  const nothingToSend = work !== null && work.unsent === 0 && work.unsentFiles === 0;
  // Split in two so that items needing the user's attention come first, directly under their
  // headline; within each part the order of the store's list is kept.
  const attention = work?.items.filter(({ state }) => state === 'attention') ?? [];
  const others = work?.items.filter(({ state }) => state !== 'attention') ?? [];

  // Closes the sheet before navigating, as it would otherwise stay open over the new screen.
  // dismissTo goes back to the home route if it is already in the stack instead of piling a second
  // one on top, and the params switch its list to drafts.
  function openDrafts(): void {
    closeSheet();
    router.dismissTo({ pathname: homeRoute(account), params: { userId, ...interviewsParams('drafts') } });
  }
  // Pushed, unlike the drafts, so that Back returns to the screen on which the sheet was opened.
  function openDeath(deathId: string): void {
    closeSheet();
    router.push({ pathname: '/case', params: { userId, deathId } });
  }
  // There are no buttons without an account, for a standalone one, or while its store is locked.
  // Sending is disabled when offline, but Refresh only while a run is under way; a refresh that
  // finds no network is answered by a message. Refresh becomes the primary button once nothing is
  // left to send, so one of the two always stands out.
  const buttons = account && !standalone && isUnlocked(account.user_id) && (
    <>
      {!nothingToSend && (
        <Button label={t('sendNow')} loading={busy} disabled={busy || offline} onPress={() => void sendNow()} />
      )}
      <Button
        kind={nothingToSend ? 'primary' : 'secondary'}
        label={t('refresh')}
        disabled={busy}
        onPress={() => void refreshNow()}
      />
    </>
  );
  return (
    <BottomSheet visible={sheet === 'sync'} title={t('tabSync')} onClose={closeSheet} footer={buttons}>
      <View style={sheetStyles.body}>
        {standalone && <Notice tone="warning">{t('standaloneWarning')}</Notice>}
        <Text style={styles.muted}>{syncedText(sync.lastAt)}</Text>
        <Text style={styles.text}>{work ? unsentText(work.unsent) : t('syncUnsentUnknown')}</Text>
        {offline && !standalone && <OfflineNotice />}
        {work !== null && work.attention > 0 && (
          <Notice tone="error">{t('syncAttentionCount', { count: work.attention })}</Notice>
        )}
        {attention.length > 0 && (
          <Text {...heading(3)} style={styles.headline}>
            {t('syncNeedsAttention')}
          </Text>
        )}
        {[...attention, ...others].map((item) => (
          <Item key={item.key} item={item} offline={offline} onOpenDeath={openDeath} />
        ))}
        {work !== null && work.inProgress > 0 && (
          <SheetRow label={t('syncDraftsLink', { count: work.inProgress })} onPress={openDrafts} />
        )}
        {standalone && (
          <Button
            kind="secondary"
            label={t('standaloneEnrol')}
            onPress={() => {
              // Same order as in the helpers above: the sheet goes first, then the route changes.
              closeSheet();
              router.push('/enrol');
            }}
          />
        )}
        {result !== null && <Text style={styles.muted}>{t('syncLastResult', { text: result })}</Text>}
      </View>
    </BottomSheet>
  );
}

interface ItemProps {
  item: UnsentItem;
  offline: boolean;
  onOpenDeath: (deathId: string) => void;
}

/**
 * An item may carry a reason, an error, both or neither. The state line is dropped for a ready
 * item while offline, where the notice above the list already explains the wait.
 */
function Item({ item: { kind, title, state, reason, error, deathId }, offline, onOpenDeath }: ItemProps) {
  const { ui } = useTheme();
  const styles = useUiStyles();
  const red = { color: ui.destructiveText };
  // This one error code has advice of its own, so its text replaces the bare reference. Other
  // codes are shown as a reference, in the muted colour instead of red.
  const isOvertaken = error === REVISION_OVERTAKEN;
  return (
    <View>
      <Text style={styles.text}>
        {t(`unsentKind_${kind}`)}: {title}
      </Text>
      {!(offline && state === 'ready') && (
        <Text style={[styles.muted, state === 'attention' && red]}>{t(`unsentState_${state}`)}</Text>
      )}
      {reason ? <Text style={[styles.muted, red]}>{t('refusalNotAccepted', { reason })}</Text> : null}
      {isOvertaken && <Text style={[styles.muted, red]}>{t('revisionOvertakenSync')}</Text>}
      {error && !isOvertaken ? <Text style={styles.muted}>{t('unsentRef', { ref: error })}</Text> : null}
      {deathId && <Button size="sm" kind="secondary" label={t('viewDetails')} onPress={() => onOpenDeath(deathId)} />}
    </View>
  );
}

const sheetStyles = StyleSheet.create({ body: { gap: spacing.xs } });
