export { Worklist as default } from '../src/boot/screens';
