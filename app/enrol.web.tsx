export { ToHome as default } from '../src/boot/routeViews';
