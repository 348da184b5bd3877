export { TrainingCoding as default } from '../../../src/screens';
