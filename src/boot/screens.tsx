// Every phone screen under the name by which its route file asks for it.
import { lazyScreen } from '../kit/phone/lazyScreen';
import { Screen } from '../kit/phone/ui';
import { t } from '../language/i18n';

export { Case } from '../cases/detail/Case';
export { Worklist } from '../cases/worklist/Worklist';
export { Demo } from '../entry/enrol/Demo';
export { Enrol } from '../entry/enrol/Enrol';
export { Home } from '../entry/Home';
export { PinSetup } from '../entry/pin/PinSetup';
export { Unlock } from '../entry/pin/Unlock';
export { SignIn } from '../entry/sign-in/SignIn';
export { Form } from '../interview/Form';
export { Revision } from '../interview/revision/Revision';
export { DorisDemo, EngineCheck } from '../offline-coding/checks/lazyScreens';
export { OfflineCoding } from '../offline-coding/OfflineCoding';
export {
  OrvoCoding as Coding,
  OrvoReviewing as Reviewing,
  OrvoTrainingCoding as TrainingCoding,
  OrvoWorkspace as Workspace,
} from '../queue/workspaceRoutes';
export { OpenSourceLicenses } from '../settings/licences/OpenSourceLicenses';
export { NativeSettings as Settings } from '../settings/NativeSettings';
export { ProfileAccess } from '../settings/profile/ProfileAccess';
export { CodingOnWeb } from '../shell/CodingOnWeb';
export { OfflineProfileScreen } from '../standalone/OfflineProfileScreen';
export { StandaloneHome as Standalone } from '../standalone/StandaloneHome';
export { StandaloneSetup } from '../standalone/StandaloneSetup';
export { SupervisorRevision } from '../supervision/corrections/SupervisorRevision';
export { RegisterRoute as Register } from './RegisterRoute';

export const Supervision = lazyScreen(
  async () => (await import('../supervision/Supervision')).Supervision,
  () => <Screen title={t('homeBlockSupervisor')} />,
);
