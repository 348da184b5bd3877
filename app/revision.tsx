export { Revision as default } from '../src/screens';
