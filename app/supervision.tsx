export { Supervision as default } from '../src/boot/screens';
