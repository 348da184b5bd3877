export { ProfileAccess as default } from '../src/boot/screens';
