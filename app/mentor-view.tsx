import { MentorViewScreen } from '../src/browserScreens';
import { BrowserOnly } from '../src/routeViews';

export default function MentorViewRoute() {
  return <BrowserOnly Screen={MentorViewScreen} />;
}
