import { TrainingReportingScreen } from '../../src/browserScreens';
import { BrowserOnly } from '../../src/routeViews';

export default function TrainingReportingRoute() {
  return <BrowserOnly Screen={TrainingReportingScreen} />;
}
