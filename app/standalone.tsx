export { Standalone as default } from '../src/screens';
