/** The deaths that the user has registered: to correct one, or to register the next. */
import { useRouter } from 'expo-router';
import { StyleSheet, Text, View } from 'react-native';
import { useAppState } from '../../app-state/appState';
import { Button } from '../../kit/phone/phoneControls';
import { Card } from '../../kit/phone/phoneLists';
import { OfflineNotice, SkeletonCards, StateView } from '../../kit/phone/stateViews';
import { Row, Screen, useUiStyles } from '../../kit/phone/ui';
import { usePush } from '../../kit/usePush';
import { dateOnly } from '../../language/dateText';
import { t } from '../../language/i18n';
import { SupervisionEntry, TrainingNotice } from '../../shell/entryCards';
import { useSignOut } from '../../shell/useSignOut';
import { type ListedDeath, type RegisteredDeathsProps, useRegisteredDeaths } from './useRegisteredDeaths';

/**
 * Draws what `useRegisteredDeaths` hands over and keeps no state of its own. The hook decides who
 * may read the list and when it may be seen; this component turns the rows into cards and sends
 * the user on to `/register`, for a new death or a correction.
 */
export function RegisteredDeaths(props: RegisteredDeathsProps) {
  const { userId } = props;
  const { lockNow, offline } = useAppState();
  const router = useRouter();
  const push = usePush();
  const styles = useUiStyles();
  const signOut = useSignOut();
  // Use this `projectId`, not the one in `props`: for an account that reports deaths in the
  // training project alone, the hook puts that project in its place.
  const { account, list, projectId, isTraining } = useRegisteredDeaths(props);
  const { rows: deaths, hasMore, loading, reload, loadMore } = list;
  const hint = list.error?.text;
  // The hook withholds the account while the page is out of focus, the app is not in front or the
  // list may not be read, so the names leave the display at once. Hooks have to stay above this
  // return, or their order would change between renders.
  if (!account) return null;

  // The default counts only when no argument is given. A new death thus goes to the project of the
  // list, while `edit` passes its own params and gets no `projectId` from here.
  const register = (params: Record<string, string> = projectId ? { projectId } : {}) =>
    push({ pathname: '/register', params: { userId, ...params } });
  // `pageCursor` is the cursor that fetched the page of this death. With 50 to a page, the 51st
  // row carries the `next_cursor` of the first page, and the 3rd row carries none, so the param is
  // left out.
  const edit = ({ death_id, project_id, pageCursor }: ListedDeath) =>
    register({
      deathId: death_id,
      registrationSource: 'mine',
      ...(project_id && { projectId: project_id }),
      ...(pageCursor && { registrationCursor: pageCursor }),
    });

  // An error is shown above the rows that are already there, so a failed refresh does not empty
  // the list. The skeleton and the empty state both need a list without rows and without an error,
  // and `loading` chooses between them.
  return (
    <Screen title={t('reportedDeaths')}>
      <Text style={styles.muted}>{account.name}</Text>
      <Row>
        {account.collection_access && (
          <Button
            kind="secondary"
            style={sheet.grow}
            label={t('worklistTitle')}
            onPress={() => router.replace({ pathname: '/worklist', params: { userId } })}
          />
        )}
        <Button style={sheet.grow} label={t('newDeath')} onPress={() => register()} />
      </Row>
      {isTraining && <TrainingNotice />}
      {account.supervision_access && <SupervisionEntry userId={userId} />}
      {offline && <OfflineNotice />}
      <Button
        kind="secondary"
        label={t('refresh')}
        loading={loading}
        disabled={offline}
        onPress={() => void reload()}
      />
      {offline && <Text style={styles.muted}>{t('refreshNeedsConnection')}</Text>}
      {hint ? (
        <StateView
          kind="error"
          title={t('stateErrorTitle')}
          hint={hint}
          actionLabel={t('refresh')}
          onAction={() => void reload()}
        />
      ) : null}
      {deaths.length === 0 && !hint && loading && <SkeletonCards count={2} />}
      {deaths.length === 0 && !hint && !loading && (
        <StateView
          title={t('stateNoDeathsTitle')}
          hint={t('stateNoDeathsHint')}
          actionLabel={t('newDeath')}
          onAction={() => register()}
        />
      )}
      {deaths.map((death) => (
        <Card key={death.death_id}>
          <View>
            <Text style={styles.headline}>{death.deceased_name ?? death.unique_id}</Text>
            <Text style={styles.muted}>
              {[death.unique_id, dateOnly(death.date_of_death), death.unit_name || death.org_unit_name]
                .filter(Boolean)
                .join(' · ')}
            </Text>
          </View>
          <Button kind="secondary" label={t('editRegistration')} onPress={() => edit(death)} />
        </Card>
      ))}
      {hasMore && <Button kind="secondary" label={t('loadMore')} loading={loading} onPress={() => void loadMore()} />}
      <Button kind="secondary" label={t('lockNow')} onPress={() => void lockNow()} />
      {!account.collection_access && <Button kind="danger" label={t('signOut')} onPress={() => signOut(userId)} />}
    </Screen>
  );
}

const sheet = StyleSheet.create({ grow: { flexGrow: 1 } });
