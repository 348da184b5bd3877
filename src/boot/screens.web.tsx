// The browser front end's screens for the paths that it shares with the phone.
import { deferred } from '../browser/shell/DeferredScreen';
import { ComingLater } from './ComingLater';

export const Home = ComingLater;
export const Enrol = ComingLater;
export const Demo = ComingLater;
export const SignIn = ComingLater;
export const PinSetup = ComingLater;
export const Unlock = ComingLater;
export const Form = ComingLater;
export const Standalone = ComingLater;
export const StandaloneSetup = ComingLater;
export const Worklist = ComingLater;
export const Case = ComingLater;
export const Register = ComingLater;
export const Coding = deferred(async () => (await import('../browser/home/WorkspaceScreen')).CodingScreen);
export const Reviewing = deferred(async () => (await import('../browser/home/WorkspaceScreen')).ReviewingScreen);
export const Workspace = ComingLater;
export const TrainingCoding = deferred(
  async () => (await import('../browser/home/WorkspaceScreen')).TrainingCodingScreen,
);
export const Revision = ComingLater;
export const Supervision = deferred(
  async () => (await import('../browser/supervision/SupervisionScreen')).SupervisionScreen,
);
export const SupervisorRevision = ComingLater;
export const Settings = deferred(async () => (await import('../browser/settings/SettingsScreen')).SettingsScreen);
export const ProfileAccess = ComingLater;
export const OpenSourceLicenses = deferred(
  async () => (await import('../browser/settings/SettingsScreen')).LicencesScreen,
);
export const DorisDemo = ComingLater;
export const EngineCheck = ComingLater;
export const OfflineCoding = ComingLater;
export const OfflineProfileScreen = ComingLater;
