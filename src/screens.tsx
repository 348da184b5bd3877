// Every phone screen under the name by which its route file asks for it.
import { ComingLater } from './ComingLater';

export { Demo } from './entry/Demo';
export { Enrol } from './entry/Enrol';
export { Home } from './entry/Home';
export { PinSetup } from './entry/PinSetup';
export { SignIn } from './entry/SignIn';
export { Unlock } from './entry/Unlock';
export { Form } from './interview/Form';
export { StandaloneHome as Standalone } from './standalone/StandaloneHome';
export { StandaloneSetup } from './standalone/StandaloneSetup';
export const Worklist = ComingLater;
export const Case = ComingLater;
export const Register = ComingLater;
export const Coding = ComingLater;
export const Reviewing = ComingLater;
export const Workspace = ComingLater;
export const TrainingCoding = ComingLater;
export const Revision = ComingLater;
export const Supervision = ComingLater;
export const SupervisorRevision = ComingLater;
export const Settings = ComingLater;
export const ProfileAccess = ComingLater;
export const OpenSourceLicenses = ComingLater;
export const DorisDemo = ComingLater;
export const EngineCheck = ComingLater;
export const OfflineCoding = ComingLater;
export const OfflineProfileScreen = ComingLater;
