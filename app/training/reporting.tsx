/*
 * Shows TrainingRegisterScreen under the reporting path, by way of BrowserOnly.
 */
import { TrainingRegisterScreen } from '../../src/boot/browserScreens';
import { BrowserOnly } from '../../src/boot/routeViews';

export default function TrainingReportingRoute() {
  return <BrowserOnly Screen={TrainingRegisterScreen} />;
}
