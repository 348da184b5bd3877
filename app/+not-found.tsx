export { RedirectHome as default } from '../src/app-state/goHome';
