/** User administration: the list with one user's details, and for administrators the grant grid and the upload. */
import { type ReactNode, useRef, useState } from 'react';
import { type ScrollViewInstance, StyleSheet, Text, useWindowDimensions, View } from 'react-native';
import { useAppState } from '../../browser/session/appState';
import { guardedNavigate } from '../../browser/shell/navigationGuard';
import { Card, ErrorLine, Headline, Note } from '../../browser/shell/pageParts';
import { useNavigationGuard } from '../../browser/shell/useNavigationGuard';
import { WebShell } from '../../browser/shell/WebShell';
import { ChipGroup } from '../../cases/filters/filterFields';
import { Row, useUiStyles } from '../../kit/phone/ui';
import { Touchable } from '../../kit/Touchable';
import { spacing, useTheme } from '../../kit/theme/theme';
import { t } from '../../language/i18n';
import type { ClientBootstrap } from '../../server/browser/intakeRequests';
import { Input, Line, SmallButton } from '../adminParts';
import { type Transport, useTransport } from '../adminRequest';
import { AccountUpload } from './AccountUpload';
import { EnrolmentDialog } from './EnrolmentDialog';
import { GrantGrid } from './GrantGrid';
import { PagedUsers } from './PagedUsers';
import { SignInQrDialog } from './SignInQrDialog';
import { UserDevicesPanel } from './UserDevicesPanel';
import { UserStatusPanel } from './UserStatusPanel';
import { unsavedEdits } from './useGridRow';
import { FilterSheet, FiltersButton, QuickChips } from './userFilterControls';
import { activeFilterCount } from './userFilterModel';
import { ActivityPanel, GrantTags, UserActions, UserPlacement } from './userPanels';
import type { Account, UserListItem } from './userRecords';
import { choices, contactLine, statusLineWithDevices } from './userTexts';
import { type UserList, useUserList } from './useUserList';
import type { PhoneChanges } from './useUserStatus';

const THREE_CARDS_FROM = 1200;

const cardId = ({ user_id }: Account) => `user-card-${user_id}`;

export function UsersScreen() {
  const { bootstrap } = useAppState();
  return bootstrap ? <Users bootstrap={bootstrap} /> : <WebShell title={t('usersTitle')} />;
}

function Users({ bootstrap: { csrf, access } }: { bootstrap: ClientBootstrap }) {
  const request = useTransport(csrf);
  const list = useUserList(request);
  const wide = !useTheme().narrow;
  const scroll = useRef<ScrollViewInstance>(null);
  const [chosenView, setView] = useState('list');
  const [selected, setSelected] = useState<UserListItem>();
  const [activityId, setActivityId] = useState<string>();
  const [codeUser, setCodeUser] = useState<Account>();
  const [qrUser, setQrUser] = useState<Account>();
  const [changes, setChanges] = useState(0);
  const phones = { changes, onChange: () => setChanges((count) => count + 1) };
  const isAdmin = access.roles.includes('admin');
  const view = isAdmin ? chosenView : 'list';
  useNavigationGuard(
    () => unsavedEdits().length > 0,
    undefined,
    undefined,
    () => unsavedEdits().at(-1),
  );

  function changeView(next: string) {
    // The grid's projects come with the list.
    if (list.pages.error) void list.pages.showMore();
    if (next !== view) guardedNavigate(() => setView(next));
  }

  function select(user: UserListItem) {
    setSelected(user);
    scroll.current?.scrollTo({ y: 0, animated: false });
  }

  function backFrom(user: UserListItem) {
    setSelected(undefined);
    // Once the cards are back; the focus also scrolls a long list to where it was left.
    requestAnimationFrame(() => document.getElementById(cardId(user))?.focus());
  }

  function closeDialog() {
    setCodeUser(undefined);
    setQrUser(undefined);
    // A code may have been issued or revoked in it.
    phones.onChange();
  }

  const summaryOf = (user: UserListItem, onStatus?: () => void) => {
    const open = activityId === user.user_id;
    return (
      <>
        <GrantTags user={user} />
        <UserActions
          user={user}
          open={open}
          onToggle={() => setActivityId(open ? undefined : user.user_id)}
          onIssue={() => setCodeUser(user)}
          onStatus={onStatus}
          onQr={() => setQrUser(user)}
        />
        {open && <ActivityPanel request={request} user={user} />}
      </>
    );
  };

  return (
    <WebShell title={t('usersTitle')} wide scrollRef={scroll}>
      {isAdmin && !selected && (
        <ChipGroup
          options={choices(['list', 'usersViewList'], ['grid', 'usersViewGrid'], ['upload', 'usersViewUpload'])}
          value={view}
          onChange={changeView}
          a11yLabel={(label) => t('usersViewLabel', { label })}
        />
      )}
      {view === 'grid' ? (
        <>
          <ErrorLine>{list.options.projects.length > 0 ? '' : list.pages.error}</ErrorLine>
          <GrantGrid request={request} projects={list.options.projects} wide={wide} onIssue={setCodeUser} />
        </>
      ) : view === 'upload' ? (
        <AccountUpload request={request} />
      ) : selected ? (
        <UserDetail
          key={selected.user_id}
          request={request}
          user={selected}
          wide={wide}
          canManage={isAdmin || access.roles.includes('data_manager')}
          summary={summaryOf(selected)}
          phones={phones}
          onBack={() => backFrom(selected)}
        />
      ) : (
        <UserCards
          list={list}
          wide={wide}
          onSelect={select}
          summaryOf={(user) => summaryOf(user, () => select(user))}
        />
      )}
      {/* Keyed, so that no code ever stands under another user's name. */}
      {codeUser && (
        <EnrolmentDialog key={`code:${codeUser.user_id}`} request={request} user={codeUser} onClose={closeDialog} />
      )}
      {qrUser && <SignInQrDialog key={`qr:${qrUser.user_id}`} request={request} user={qrUser} onClose={closeDialog} />}
    </WebShell>
  );
}

interface UserCardsProps {
  list: UserList;
  wide: boolean;
  onSelect: (user: UserListItem) => void;
  summaryOf: (user: UserListItem) => ReactNode;
}

function UserCards({ list, wide, onSelect, summaryOf }: UserCardsProps) {
  const { filters, pages } = list;
  const styles = useUiStyles();
  const { width } = useWindowDimensions();
  const [sheetOpen, setSheetOpen] = useState(false);
  const perRow = width >= THREE_CARDS_FROM ? 3 : wide ? 2 : 1;
  return (
    <>
      <View style={wide ? styles.card : sheet.column}>
        <Row>
          <Input
            accessibilityLabel={t('usersSearchLabel')}
            placeholder={t('usersSearchPlaceholder')}
            autoCapitalize="none"
            value={list.search}
            onChangeText={list.setSearch}
            style={sheet.search}
          />
          <FiltersButton count={activeFilterCount(filters)} expanded={sheetOpen} onPress={() => setSheetOpen(true)} />
        </Row>
        <QuickChips filters={filters} onChange={list.change} />
      </View>
      <PagedUsers pages={pages}>
        <View role="list" style={sheet.cards}>
          {pages.users.map((user) => (
            <View key={user.user_id} role="listitem" style={[sheet.cell, { width: `${100 / perRow}%` }]}>
              <Card testID="user-card" style={sheet.card}>
                <Touchable
                  id={cardId(user)}
                  accessibilityLabel={t('usersOpenCard', { name: user.name })}
                  onPress={() => onSelect(user)}
                >
                  <Text style={styles.headline}>{user.name}</Text>
                  <Note>{contactLine(user)}</Note>
                  <Line>{statusLineWithDevices(user)}</Line>
                </Touchable>
                {summaryOf(user)}
              </Card>
            </View>
          ))}
        </View>
      </PagedUsers>
      {sheetOpen && (
        <FilterSheet
          filters={filters}
          options={list.options}
          wide={wide}
          onChange={list.change}
          onClear={list.clear}
          onClose={() => setSheetOpen(false)}
        />
      )}
    </>
  );
}

interface UserDetailProps {
  request: Transport;
  user: UserListItem;
  wide: boolean;
  canManage: boolean;
  summary: ReactNode;
  phones: PhoneChanges;
  onBack: () => void;
}

function UserDetail({ request, user, wide, canManage, summary, phones, onBack }: UserDetailProps) {
  const column = [sheet.column, wide && sheet.half];
  return (
    <>
      <Row>
        <SmallButton label={t('usersBack')} onPress={onBack} />
      </Row>
      <Card>
        <View>
          <Headline>{t('usersStatusTitle', { name: user.name })}</Headline>
          <Note>{contactLine(user)}</Note>
        </View>
        {summary}
      </Card>
      <View style={[sheet.column, wide && sheet.columns]}>
        <View style={column}>
          <Headline>{t('usersStatusHeading')}</Headline>
          <UserStatusPanel request={request} user={user} {...phones} />
        </View>
        <View style={column}>
          <Headline>{t('usersPlacementTitle')}</Headline>
          <UserPlacement request={request} user={user} />
        </View>
      </View>
      <UserDevicesPanel user={user} canManage={canManage} {...phones} />
    </>
  );
}

const sheet = StyleSheet.create({
  search: { flexGrow: 1000, flexShrink: 1, flexBasis: 180, minWidth: 0 },
  cards: { flexDirection: 'row', flexWrap: 'wrap', margin: -spacing.sm / 2 },
  cell: { padding: spacing.sm / 2 },
  card: { flexGrow: 1 },
  columns: { flexDirection: 'row', alignItems: 'flex-start' },
  column: { gap: spacing.sm },
  half: { flex: 1, minWidth: 0 },
});
