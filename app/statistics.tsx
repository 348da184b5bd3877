import { StatisticsScreen } from '../src/browserScreens';
import { BrowserOnly } from '../src/routeViews';

export default function StatisticsRoute() {
  return <BrowserOnly Screen={StatisticsScreen} />;
}
