export { downloadFile } from './fetchedDownload';
