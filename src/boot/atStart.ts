// A file runs when something of it is first used. These have work to do as soon as the script runs.
import '../accounts/accessRefresh'; // offers itself to every request that is refused for want of access
import '../shell/background/notificationTask'; // the system can start the script by itself, without any screen, and looks for it
import '../shell/gates/SplashHold'; // the splash picture stays until the app can show itself
import { wipeMediaCache } from '../store/media/mediaFiles';
import { sweepExportLeftovers } from '../store/media/sharedFiles';

// A killed app never locked, so its photos and recordings still lie unencrypted in the cache. Once per script, not per
// screen: Android can recreate the activity while the camera is handing a picture back.
void wipeMediaCache();
// Nor did it delete a file that it was just sharing, and a record export is not encrypted.
void sweepExportLeftovers();
