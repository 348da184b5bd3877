/*
 * Hands the statistics screen to BrowserOnly, which decides about showing it.
 */
import { StatisticsScreen } from '../src/boot/browserScreens';
import { BrowserOnly } from '../src/boot/routeViews';

export default function StatisticsRoute() {
  return <BrowserOnly Screen={StatisticsScreen} />;
}
