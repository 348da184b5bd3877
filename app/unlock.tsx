export { Unlock as default } from '../src/boot/screens';
