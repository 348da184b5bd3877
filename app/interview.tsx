import { InterviewScreen } from '../src/browserScreens';
import { BrowserOnly } from '../src/routeViews';

export default function InterviewRoute() {
  return <BrowserOnly Screen={InterviewScreen} />;
}
