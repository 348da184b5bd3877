export { Register as default } from '../src/boot/screens';
