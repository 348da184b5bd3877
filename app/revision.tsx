export { Revision as default } from '../src/boot/screens';
