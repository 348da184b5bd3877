import { CollectionScreen } from '../src/browserScreens';
import { BrowserOnly } from '../src/routeViews';

export default function CollectionRoute() {
  return <BrowserOnly Screen={CollectionScreen} />;
}
