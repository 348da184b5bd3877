/** How far an account has come, and the codes and phones that it can be signed in with. */
import type { ReactNode } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { Card, ErrorLine, Note } from '../../browser/shell/pageParts';
import { heading } from '../../kit/accessibility';
import { ConfirmDialog } from '../../kit/ConfirmDialog';
import { Row } from '../../kit/phone/ui';
import { spacing, useTheme } from '../../kit/theme/theme';
import { t } from '../../language/i18n';
import { joined } from '../../lib/joined';
import { Line, Notice, SmallButton, Stack } from '../adminParts';
import type { UserPanelProps } from './userPanels';
import type { SignInQrRecord, UserStatus } from './userRecords';
import { enrolmentText, whenOrNever } from './userTexts';
import { confirmationOf, type PhoneChanges, type Revocation, useUserStatus } from './useUserStatus';

const CODE_STATUS_KEYS = new Map([
  ['valid', 'usersStCodeValid'],
  ['used', 'usersStCodeUsed'],
  ['expired', 'usersStCodeExpired'],
  ['revoked', 'usersStCodeRevoked'],
]);
const QR_STATUS_KEYS = new Map([
  ['pending', 'usersQrPending'],
  ['redeemed', 'usersQrRedeemed'],
  ['revoked', 'usersQrRevokedStatus'],
]);

type Time = string | null | undefined;
const timed = (key: string, time: Time) => t(key, { when: whenOrNever(time) });
const timedOr = (key: string, time: Time, otherwise: string) => (time ? timed(key, time) : t(otherwise));

const qrLine = ({ status, issued_at, expires_at, redeemed_at }: SignInQrRecord) =>
  t('usersStQrRow', {
    status: t(QR_STATUS_KEYS.get(status) ?? 'usersQrExpired'),
    issued: whenOrNever(issued_at),
    expires: whenOrNever(expires_at),
  }) + (redeemed_at ? timed('usersStQrRedeemed', redeemed_at) : '');

const trainingLine = (record: NonNullable<UserStatus['training']>[number]) =>
  t('usersStTrainingRow', {
    session: record.session_name || record.session_code || '-',
    status: record.session_status || '-',
    role: record.role || '-',
    slot: record.coder_slot || '-',
    onboarded: record.onboarded ? timed('usersStOnboarded', record.onboarded_at) : t('usersStNotOnboarded'),
  });

export function UserStatusPanel({ request, user, ...phones }: UserPanelProps & PhoneChanges) {
  const { status, error, notice, pending, ask, confirm, revoking, refusal } = useUserStatus(
    request,
    user.user_id,
    phones,
  );
  const keys = pending && confirmationOf(pending);
  return (
    <Stack>
      <ErrorLine>{error}</ErrorLine>
      <Notice>{notice}</Notice>
      {keys && (
        <ConfirmDialog
          destructive
          title={t(keys.titleKey, { device: pending.name })}
          message={t(keys.bodyKey)}
          confirmLabel={t(keys.confirmKey)}
          busy={revoking}
          onConfirm={() => confirm(pending)}
          onCancel={() => ask(undefined)}
        >
          <ErrorLine>{refusal}</ErrorLine>
        </ConfirmDialog>
      )}
      {!status && !error && <Note>{t('loading')}</Note>}
      {status && (
        <Card testID="user-status">
          <AccountSections status={status} />
          <PhoneSections status={status} onRevoke={ask} />
        </Card>
      )}
    </Stack>
  );
}

function Section({ title, first = false, children }: { title: string; first?: boolean; children: ReactNode }) {
  const { ui, typography } = useTheme();
  return (
    <View style={[sheet.section, !first && sheet.ruled, { borderColor: ui.separator }]}>
      <Text {...heading(3)} style={[typography.caption, sheet.title, { color: ui.mutedForeground }]}>
        {title}
      </Text>
      {children}
    </View>
  );
}

interface ListSectionProps<Item> {
  titleKey: string;
  emptyKey: string;
  items: readonly Item[] | undefined;
  rowTestID?: string;
  children: (item: Item) => ReactNode;
}

function ListSection<Item>({ titleKey, emptyKey, items, rowTestID, children }: ListSectionProps<Item>) {
  return (
    <Section title={t(titleKey)}>
      {!items?.length && <Note>{t(emptyKey)}</Note>}
      {items?.map((item, at) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: not every record has an id, and the rows hold no state
        <View key={at} testID={rowTestID}>
          {children(item)}
        </View>
      ))}
    </Section>
  );
}

function AccountSections({ status }: { status: UserStatus }) {
  const { passkeys, verification_email_sent_at: verificationSent } = status;
  return (
    <>
      <Section first title={t('usersFilterStatus')}>
        <Line>{t(status.active ? 'usersStAccountActive' : 'usersStAccountInactive')}</Line>
        <Note>{timedOr('usersStCreated', status.created_at, 'usersStCreatedUnknown')}</Note>
        <Line>
          {status.terms_accepted
            ? timedOr('usersStTermsAcceptedAt', status.terms_accepted_at, 'usersStTermsAccepted')
            : t('usersStTermsNot')}
        </Line>
      </Section>
      <Section title={t('usersFilterEmailVerified')}>
        <Line>
          {status.email_verified
            ? timedOr('usersStEmailVerifiedAt', status.email_verified_at, 'usersStEmailVerified')
            : t('usersStEmailNotVerified')}
        </Line>
        {verificationSent ? <Note>{timed('usersStVerificationSent', verificationSent)}</Note> : null}
      </Section>
      <Section title={t('usersFilterPasswordSet')}>
        <Line>{t(status.password_set ? 'usersStPasswordSet' : 'usersStPasswordNotSet')}</Line>
        <Note>{timedOr('usersStPasswordEmailed', status.password_emailed_at, 'usersStNoPasswordEmail')}</Note>
      </Section>
      <Section title={t('usersStPasskeys')}>
        {passkeys?.count ? (
          <Line>
            {joined([
              t('usersStPasskeyCount', { count: passkeys.count }),
              timed('usersStPasskeyLast', passkeys.last_used_at),
            ])}
          </Line>
        ) : (
          <Note>{t('usersStPasskeyNone')}</Note>
        )}
      </Section>
    </>
  );
}

function PhoneSections({ status, onRevoke }: { status: UserStatus; onRevoke: (revocation: Revocation) => void }) {
  const { mobile } = status;
  const revokeButton = (labelKey: string, revocation: Revocation) => (
    <SmallButton
      kind="danger"
      label={t(labelKey)}
      accessibilityLabel={revocation.kind === 'device' ? `${t(labelKey)}: ${revocation.name}` : undefined}
      onPress={() => onRevoke(revocation)}
    />
  );
  return (
    <>
      <ListSection
        titleKey="usersStCodes"
        emptyKey="usersStCodesNone"
        items={status.enrolment_codes}
        rowTestID="status-code-row"
      >
        {(code) => (
          <>
            <Line>
              {t('usersStCodeRow', {
                status: t(CODE_STATUS_KEYS.get(code.status) ?? 'usersStCodeUnknown'),
                generated: whenOrNever(code.generated_at),
                project: code.project_id || '-',
                expires: whenOrNever(code.expires_at),
              })}
            </Line>
            {code.status === 'valid' && code.code_id ? (
              <Row>
                {revokeButton('usersRevokeCode', { kind: 'code', id: code.code_id, name: '', compromised: false })}
              </Row>
            ) : null}
          </>
        )}
      </ListSection>
      <ListSection
        titleKey="usersStDevices"
        emptyKey="usersStDevicesNone"
        items={status.devices}
        rowTestID="status-device-row"
      >
        {({ device_id: id, name, platform, last_seen_at }) => (
          <>
            <Line>{t('usersStDeviceRow', { name, platform: platform || '-', when: whenOrNever(last_seen_at) })}</Line>
            <Row>
              {revokeButton('usersRevokeDevice', { kind: 'device', id, name, compromised: false })}
              {revokeButton('usersRevokeDeviceLost', { kind: 'device', id, name, compromised: true })}
            </Row>
          </>
        )}
      </ListSection>
      <Section title={t('usersStMobile')}>
        <Line>
          {t('usersStMobileLine', {
            status: enrolmentText(mobile?.status),
            devices: mobile?.devices ?? 0,
            revoked: mobile?.revoked_devices ?? 0,
          })}
        </Line>
        {mobile?.last_seen_at ? <Note>{timed('usersLastSeen', mobile.last_seen_at)}</Note> : null}
      </Section>
      <ListSection titleKey="usersStQrs" emptyKey="usersStQrNone" items={status.sign_in_qrs} rowTestID="status-qr-row">
        {(qr) => <Line>{qrLine(qr)}</Line>}
      </ListSection>
      <ListSection titleKey="usersStTraining" emptyKey="usersStTrainingNone" items={status.training}>
        {(record) => <Line>{trainingLine(record)}</Line>}
      </ListSection>
    </>
  );
}

const sheet = StyleSheet.create({
  section: { gap: spacing.xxs },
  ruled: { borderTopWidth: 1, paddingTop: spacing.sm },
  title: { fontWeight: '700', textTransform: 'uppercase' },
});
