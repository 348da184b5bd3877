export { Unlock as default } from '../src/screens';
