import { t } from '../../language/i18n';
import { WebShell } from '../shell/WebShell';
import { SupervisionPanel } from './SupervisionPanel';

/** Where a supervisor's edits of a death or an interview return to. */
export const SupervisionScreen = () => (
  <WebShell title={t('homeBlockSupervisor')}>
    <SupervisionPanel />
  </WebShell>
);
