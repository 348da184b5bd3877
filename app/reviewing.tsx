export { Reviewing as default } from '../src/boot/screens';
