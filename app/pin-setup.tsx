export { PinSetup as default } from '../src/screens';
