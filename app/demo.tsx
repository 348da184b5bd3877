export { Demo as default } from '../src/screens';
