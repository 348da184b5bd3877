/*
 * Hands the training start screen to BrowserOnly, which decides about showing it.
 */
import { TrainingScreen } from '../../src/boot/browserScreens';
import { BrowserOnly } from '../../src/boot/routeViews';

export default function TrainingRoute() {
  return <BrowserOnly Screen={TrainingScreen} />;
}
