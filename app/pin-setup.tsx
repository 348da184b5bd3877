export { PinSetup as default } from '../src/boot/screens';
