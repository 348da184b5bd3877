export { Coding as default } from '../src/boot/screens';
