export { WorkspaceScreen as default } from '../src/boot/browserScreens';
