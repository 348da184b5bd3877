export { Case as default } from '../src/boot/screens';
