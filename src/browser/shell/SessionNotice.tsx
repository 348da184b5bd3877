/**
 * Stands above every page once its user is signed out or has new terms to accept. Either is done in a new tab, so what was
 * typed here stays.
 */
import { useEffect } from 'react';
import { StyleSheet, View } from 'react-native';
import { Button } from '../../kit/phone/phoneControls';
import { Notice } from '../../kit/phone/phoneLists';
import { Row } from '../../kit/phone/ui';
import { spacing, useTheme } from '../../kit/theme/theme';
import { t } from '../../language/i18n';
import { createStore, useStore } from '../../lib/createStore';
import { retryFailedLoads } from '../../lib/useLoad';
import { getAccessSummary } from '../../server/browser/intakeRequests';
import { sessionEnded } from '../../server/clientSession';
import { ErrorCode } from '../../server/errorCodes';
import { useAppState } from '../session/appState';
import { loginRecoveryUrl } from '../session/loginRecovery';

const ownPrompts = createStore(0);

/** For a page that offers the sign-in itself for as long as it renders this. */
export function OwnSignInPrompt() {
  useEffect(() => {
    ownPrompts.set(ownPrompts.get() + 1);
    return () => ownPrompts.set(ownPrompts.get() - 1);
  }, []);
  return null;
}

export function SessionNotice() {
  const { bootstrap } = useAppState();
  const hasEnded = useStore(sessionEnded);
  const hasOwnPrompt = useStore(ownPrompts) > 0;
  return hasEnded && bootstrap && !hasOwnPrompt ? <SignInAgain loginUrl={bootstrap.links.login} /> : null;
}

/** The reply tells whether the same user is signed in again, which takes the notice away. */
const lookAgain = () => void getAccessSummary().then(retryFailedLoads, () => {});

function SignInAgain({ loginUrl }: { loginUrl: string }) {
  const { ui } = useTheme();
  const hasNewTerms = useStore(sessionEnded) === ErrorCode.TERMS_REQUIRED;
  const url = hasNewTerms ? loginRecoveryUrl(loginUrl, ErrorCode.TERMS_REQUIRED) : loginUrl;
  useEffect(() => {
    window.addEventListener('focus', lookAgain);
    return () => window.removeEventListener('focus', lookAgain);
  }, []);
  return (
    <View style={[sheet.strip, { backgroundColor: ui.page }]}>
      <Notice
        tone="warning"
        testID="signed-out-notice"
        action={
          <Row>
            <Button
              size="sm"
              label={t(hasNewTerms ? 'termsTitle' : 'signInAgainAction')}
              onPress={() => window.open(url, '_blank', 'noopener')}
            />
          </Row>
        }
      >
        {t(hasNewTerms ? 'loginRequiredAction' : 'browserSignedOut')}
      </Notice>
    </View>
  );
}

const sheet = StyleSheet.create({ strip: { padding: spacing.xs } });
