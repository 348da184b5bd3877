/*
 * Hands the collection screen to BrowserOnly, which decides about showing it.
 */
import { CollectionScreen } from '../src/boot/browserScreens';
import { BrowserOnly } from '../src/boot/routeViews';

export default function CollectionRoute() {
  return <BrowserOnly Screen={CollectionScreen} />;
}
