export { StandaloneSetup as default } from '../src/boot/screens';
