export { Standalone as default } from '../src/boot/screens';
