import { useLocalSearchParams } from 'expo-router';
import { Notice } from '../../kit/phone/phoneLists';
import { t } from '../../language/i18n';
import { routeParam } from '../../shell/navigation';
import { WebShell } from '../shell/WebShell';
import { SupervisionPanel } from './SupervisionPanel';

/** Where a supervisor's edits of a death or an interview return to. */
export function SupervisionScreen() {
  const isCorrected = routeParam(useLocalSearchParams(), 'submitted') === 'correction';
  return (
    <WebShell title={t('homeBlockSupervisor')}>
      {isCorrected && <Notice tone="success">{t('revisionSaved')}</Notice>}
      <SupervisionPanel />
    </WebShell>
  );
}
