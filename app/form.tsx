export { Form as default } from '../src/screens';
