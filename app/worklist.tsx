export { Worklist as default } from '../src/screens';
