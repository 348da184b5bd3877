export { Enrol as default } from '../src/boot/screens';
