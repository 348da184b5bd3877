export { OpenSourceLicenses as default } from '../src/screens';
