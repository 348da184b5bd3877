import { runningVersion } from './build';

/** The version that the server, the error log and the user see; every build carries it in its configuration. */
export const APP_VERSION: string = runningVersion() ?? '0.0.0';
