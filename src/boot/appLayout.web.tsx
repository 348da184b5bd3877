export { BrowserLayout as AppLayout } from '../browser/shell/BrowserLayout';
