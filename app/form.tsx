export { Form as default } from '../src/boot/screens';
