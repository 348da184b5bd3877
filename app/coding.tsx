export { Coding as default } from '../src/screens';
