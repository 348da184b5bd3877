export { Supervision as default } from '../src/screens';
