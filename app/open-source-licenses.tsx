export { OpenSourceLicenses as default } from '../src/boot/screens';
