// The browser front end's screens for the paths that it shares with the phone.
import { deferred } from '../browser/shell/DeferredScreen';

export const Coding = deferred(async () => (await import('../browser/home/WorkspaceScreen')).CodingScreen);
export const Reviewing = deferred(async () => (await import('../browser/home/WorkspaceScreen')).ReviewingScreen);
export const TrainingCoding = deferred(
  async () => (await import('../browser/home/WorkspaceScreen')).TrainingCodingScreen,
);
export const Supervision = deferred(
  async () => (await import('../browser/supervision/SupervisionScreen')).SupervisionScreen,
);
export const Settings = deferred(async () => (await import('../browser/settings/SettingsScreen')).SettingsScreen);
export const OpenSourceLicenses = deferred(
  async () => (await import('../browser/settings/SettingsScreen')).LicencesScreen,
);

// Only the phone has these. Where no route file of the browser says otherwise, their addresses lead home.
export {
  ToHome as Case,
  ToHome as Demo,
  ToHome as DorisDemo,
  ToHome as EngineCheck,
  ToHome as Enrol,
  ToHome as Form,
  ToHome as Home,
  ToHome as OfflineCoding,
  ToHome as OfflineProfileScreen,
  ToHome as PinSetup,
  ToHome as ProfileAccess,
  ToHome as Register,
  ToHome as Revision,
  ToHome as SignIn,
  ToHome as Standalone,
  ToHome as StandaloneSetup,
  ToHome as SupervisorRevision,
  ToHome as Unlock,
  ToHome as Worklist,
  ToHome as Workspace,
} from './routeViews';
