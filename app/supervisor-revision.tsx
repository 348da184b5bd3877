export { SupervisorRevision as default } from '../src/screens';
