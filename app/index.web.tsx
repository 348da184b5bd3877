export { WorkspaceScreen as default } from '../src/browserScreens';
