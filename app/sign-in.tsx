export { SignIn as default } from '../src/boot/screens';
