export { Home as default } from '../src/boot/screens';
