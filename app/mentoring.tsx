import { MentoringScreen } from '../src/browserScreens';
import { BrowserOnly } from '../src/routeViews';

export default function MentoringRoute() {
  return <BrowserOnly Screen={MentoringScreen} />;
}
