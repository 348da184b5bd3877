import { version } from '../../package.json';
import { runningVersion } from './build';

/** The version that the server, the error log and the user see; it does not change during a run. */
export const APP_VERSION: string = runningVersion() || version;
