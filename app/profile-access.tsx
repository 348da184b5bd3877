export { ProfileAccess as default } from '../src/screens';
