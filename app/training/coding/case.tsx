export { TrainingCoding as default } from '../../../src/boot/screens';
