import { Button } from '../../kit/phone/phoneControls';
import { Row } from '../../kit/phone/ui';
import { t } from '../../language/i18n';
import { useAppState } from '../session/appState';
import { loginRecoveryUrl } from '../session/loginRecovery';
import { ErrorLine } from './pageParts';

/** Why a page could not load. The frame outlasts an ended sign-in, so this is the way to a new one. */
export function LoadError({ text }: { text: string }) {
  const { bootstrap } = useAppState();
  const signIn = () => window.location.assign(loginRecoveryUrl(bootstrap?.links.login));
  return (
    <>
      <ErrorLine>{text}</ErrorLine>
      {text === t('serverUnauthorized') && (
        <Row>
          <Button label={t('continueSignIn')} onPress={signIn} />
        </Row>
      )}
    </>
  );
}
