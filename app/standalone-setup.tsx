export { StandaloneSetup as default } from '../src/screens';
