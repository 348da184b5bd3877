export { Demo as default } from '../src/boot/screens';
