// The browser front end's screens for the paths that it shares with the phone.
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
