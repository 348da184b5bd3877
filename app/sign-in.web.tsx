export { ToHome as default } from '../src/routeViews';
