export { Reviewing as default } from '../src/screens';
