export { AppLayout as default } from '../src/appLayout';
