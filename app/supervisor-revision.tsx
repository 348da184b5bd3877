export { SupervisorRevision as default } from '../src/boot/screens';
