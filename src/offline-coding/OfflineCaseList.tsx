/*
 * Lists the locally stored cases that this account may code, one button for each, and reports the
 * chosen draft id to its parent. The cases and the drafts are loaded together, because the right
 * to code depends on the project, which is taken from the draft. An error, loading and an empty
 * list each have their own view, and the empty one leads to the interviews.
 */
import { useRouter } from 'expo-router';
import { Text } from 'react-native';
import { useAppState } from '../app-state/appState';
import { errorText } from '../kit/errorText';
import { Button } from '../kit/phone/phoneControls';
import { Notice } from '../kit/phone/phoneLists';
import { StateView } from '../kit/phone/stateViews';
import { useUiStyles } from '../kit/phone/ui';
import { t } from '../language/i18n';
import { useLoad } from '../lib/useLoad';
import type { AccountRecord } from '../model/account';
import type { StoreHandle } from '../model/storeHandle';
import { canUseOfflineCoding } from '../server/variant';
import { homeRoute } from '../shell/navigation';
import { listDrafts } from '../store/drafts/draftLists';
import { listOfflineCodingCases, type OfflineCodingCase } from '../store/drafts/offlineCodingRows';
import { caseLabel } from './caseTexts';

interface OfflineCaseListProps {
  db: StoreHandle;
  account: AccountRecord;
  onOpen: (draftId: string) => void;
}

/**
 * A standalone account gets every listed case. For others a case stays only if its draft has a
 * project that the account may code, so a draft without a project drops out.
 */
async function codeableCases(db: StoreHandle, account: AccountRecord): Promise<OfflineCodingCase[]> {
  const [cases, drafts] = await Promise.all([listOfflineCodingCases(db), listDrafts(db)]);
  if (account.standalone) return cases;
  const permitted = drafts.filter(({ project_id }) => project_id && canUseOfflineCoding(account, project_id));
  const ids = new Set(permitted.map(({ id }) => id));
  return cases.filter(({ client_draft_id }) => ids.has(client_draft_id));
}

export function OfflineCaseList({ db, account, onOpen }: OfflineCaseListProps) {
  const router = useRouter();
  const styles = useUiStyles();
  const userId = account.user_id;
  // The access list is joined to a string so that it compares by content: a new array with the
  // same projects gives the same key and doesn't reload.
  const { data: cases, error } = useLoad(
    [db, userId, account.offline_coding_access?.join()],
    () => codeableCases(db, account),
    // A sync takes the cases that it has sent off the list.
    { version: useAppState().lockVersion, errorText },
  );
  if (error) return <Notice tone="error">{error.text}</Notice>;
  if (!cases) return <Text style={styles.muted}>Loading…</Text>;
  if (cases.length === 0) {
    // Replaces the route, so going back doesn't return to the empty list.
    const onPress = () => router.replace({ pathname: homeRoute(account), params: { userId, view: 'interviews' } });
    return (
      <StateView
        title={t('localCasesEmptyTitle')}
        hint={t('localCasesEmptyHint')}
        links={[{ label: t('tabInterviews'), onPress }]}
      />
    );
  }
  return cases.map((row) => (
    <Button
      key={row.client_draft_id}
      kind="secondary"
      label={caseLabel(row)}
      onPress={() => onOpen(row.client_draft_id)}
    />
  ));
}
