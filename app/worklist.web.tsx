export { ToCollection as default } from '../src/boot/routeViews';
