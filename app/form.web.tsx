export { ToCollection as default } from '../src/routeViews';
