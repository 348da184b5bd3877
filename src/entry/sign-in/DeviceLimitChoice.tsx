/*
 * Lists the phones of an account and asks for a confirmation before one is picked. A tap on a row
 * opens a dialog, and only its destructive button passes the `device_id` to `onPick`. The sign-out
 * itself is left to the caller, whose `busy` flag disables the rows and the cancel link.
 */
import { Text } from 'react-native';
import { TextLink } from '../../kit/phone/phoneControls';
import { Card, ListRow, SeparatedRows } from '../../kit/phone/phoneLists';
import { Screen, useUiStyles } from '../../kit/phone/ui';
import { formatWhen } from '../../language/dateText';
import { t } from '../../language/i18n';
import { showAlert } from '../../platform/dialogs';
import type { AccountPhone } from './deviceLimit';

const nameOf = ({ label }: AccountPhone) => label || t('deviceLimitUnnamed');

/**
 * A count of 0, null or undefined gives an empty text, which both users of this line filter out.
 */
const unsentLine = ({ unsent_count: count }: AccountPhone) => (count ? t('deviceLimitUnsent', { count }) : '');

/**
 * Empty parts are dropped before joining: with 3 unsent items and no time to show, the result is
 * one line without a leading break.
 */
function detailsOf(phone: AccountPhone): string {
  const time = formatWhen(phone.last_seen_at);
  return [time && t('deviceLimitLastSeen', { time }), unsentLine(phone)].filter(Boolean).join('\n');
}

interface DeviceLimitChoiceProps {
  phones: readonly AccountPhone[];
  busy: boolean;
  onPick: (deviceId: string) => void;
  onCancel: () => void;
}

/** Lets the user sign out one of the account's other phones, so that this one finds room. */
export function DeviceLimitChoice({ phones, busy, onPick, onCancel }: DeviceLimitChoiceProps) {
  const styles = useUiStyles();
  // Repeats the unsent items as a paragraph of their own, so that the user sees the possible loss
  // before confirming.
  const confirm = (phone: AccountPhone) =>
    showAlert(
      t('deviceLimitConfirmTitle'),
      [t('deviceLimitConfirmBody', { name: nameOf(phone) }), unsentLine(phone)].filter(Boolean).join('\n\n'),
      [
        { text: t('cancel'), style: 'cancel' },
        { text: t('deviceLimitConfirm'), style: 'destructive', onPress: () => onPick(phone.device_id) },
      ],
    );
  return (
    <Screen title={t('deviceLimitTitle')}>
      <Text style={styles.muted}>{t('deviceLimitBody')}</Text>
      <Card grouped>
        <SeparatedRows>
          {phones.map((phone) => (
            <ListRow
              key={phone.device_id}
              label={nameOf(phone)}
              secondary={detailsOf(phone)}
              tone={phone.unsent_count ? 'attention' : undefined}
              disabled={busy}
              onPress={() => confirm(phone)}
              testID={`limit-device-${phone.device_id}`}
            />
          ))}
        </SeparatedRows>
      </Card>
      <TextLink label={t('cancel')} disabled={busy} onPress={onCancel} />
    </Screen>
  );
}
