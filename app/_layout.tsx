export { AppLayout as default } from '../src/boot/appLayout';
