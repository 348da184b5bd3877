import { deviceModel } from '../../platform/build';
import { deviceFamilyLabel } from '../../server/platformFamily';

/** Under which the server lists this phone. */
export const deviceName = (): string => deviceModel().name || deviceFamilyLabel();
