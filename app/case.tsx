export { Case as default } from '../src/screens';
