export { Enrol as default } from '../src/screens';
