import { useLayoutEffect } from 'react';
import { Text } from 'react-native';
import { ErrorLine, Note, Paragraph } from '../../browser/shell/pageParts';
import { Button } from '../../kit/phone/phoneControls';
import { Row, useUiStyles } from '../../kit/phone/ui';
import { formatWhen } from '../../language/dateText';
import { t } from '../../language/i18n';
import { useNow } from '../../lib/useNow';
import { Notice, Stack } from '../adminParts';
import { DialogFrame, QrPicture } from './DialogFrame';
import type { UserPanelProps } from './userPanels';
import type { SignInQrIssue } from './userRecords';
import { formatCountdown, whenOrNever } from './userTexts';
import { secondsLeft, useSignInQr } from './useSignInQr';

/** The code lives in this dialog's state only, and goes with it. */
export function SignInQrDialog({ request, user, onClose }: UserPanelProps & { onClose: () => void }) {
  const { outcome, pending, manageable, emailBlocked, busy, error, issue, revoke, expire } = useSignInQr(request, user);
  return (
    <DialogFrame title={t('usersQrTitle', { name: user.name })} onClose={onClose}>
      {outcome?.kind === 'show' ? (
        <ShownQr qr={outcome.qr} onExpired={expire} />
      ) : outcome?.kind === 'email' ? (
        <Notice>{t('usersQrEmailed', { when: formatWhen(outcome.qr.expires_at) })}</Notice>
      ) : (
        <>
          <Paragraph>{t('usersQrIntro')}</Paragraph>
          {pending && <Note>{t('usersQrPendingNote', { when: whenOrNever(pending.expires_at) })}</Note>}
          {manageable && emailBlocked && <Note>{t(user.email ? 'usersQrNeedVerified' : 'usersQrNoEmail')}</Note>}
          {manageable && (
            <Row>
              <Button label={t('usersQrShow')} loading={busy} onPress={() => issue('show')} />
              <Button
                kind="secondary"
                label={t('usersQrEmail')}
                disabled={busy || emailBlocked}
                onPress={() => issue('email')}
              />
              {pending && <Button kind="danger" label={t('usersQrRevoke')} disabled={busy} onPress={revoke} />}
            </Row>
          )}
        </>
      )}
      {outcome?.kind === 'expired' && !busy && <Note>{t('usersQrExpiredNow')}</Note>}
      {outcome?.kind === 'revoked' && !busy && <Notice>{outcome.notice}</Notice>}
      <ErrorLine>{error}</ErrorLine>
    </DialogFrame>
  );
}

function ShownQr({ qr, onExpired }: { qr: SignInQrIssue; onExpired: () => void }) {
  const styles = useUiStyles();
  const seconds = secondsLeft(qr.expires_at, useNow(1000));
  useLayoutEffect(() => {
    if (seconds === 0) onExpired();
  }, [seconds, onExpired]);
  return (
    <Stack testID="sign-in-qr-shown">
      <QrPicture issue={qr} label={t('usersQrImage')} />
      <Paragraph>{t('usersQrValid', { time: formatCountdown(seconds) })}</Paragraph>
      <Text role="alert" style={[styles.error, { fontWeight: '700' }]}>
        {t('usersQrWarn')}
      </Text>
    </Stack>
  );
}
