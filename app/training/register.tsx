/*
 * Gives BrowserOnly ToTrainingReporting, where its sibling routes give it a screen.
 */
import { ToTrainingReporting } from '../../src/boot/browserScreens';
import { BrowserOnly } from '../../src/boot/routeViews';

export default function TrainingRegisterRoute() {
  return <BrowserOnly Screen={ToTrainingReporting} />;
}
