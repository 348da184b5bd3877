export { Settings as default } from '../src/boot/screens';
