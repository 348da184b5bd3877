/*
 * Shows the interview area of the training: the checklist first, then the lists that the trainee's
 * roles call for. Until the participations have loaded only the checklist is drawn, so no panel is
 * chosen from roles that are still unknown.
 */
import { useRouter } from 'expo-router';
import { Button } from '../../kit/phone/phoneControls';
import { t } from '../../language/i18n';
import { TRAINING_REPORTING_ROUTE } from '../../server/training';
import { CollectionBanners } from '../collection/CollectionBanners';
import { CollectionPanel } from '../collection/CollectionScreen';
import { DeathsListPanel } from '../deaths/DeathsListPanel';
import { useAppState } from '../session/appState';
import { Headline } from '../shell/pageParts';
import { WebShell } from '../shell/WebShell';
import { SupervisionPanel } from '../supervision/SupervisionPanel';
import { TrainingChecklistView } from './TrainingChecklist';
import { trainsAs, useTrainingMe } from './useTrainingMe';

/** The trainee's work list. It belongs inside `TrainingScope`. */
export function TrainingInterview() {
  const { bootstrap } = useAppState();
  const { me, error } = useTrainingMe();
  const router = useRouter();
  // Either source is enough: a participation as interviewer, or the intake capability of the
  // current project. Without a bootstrap the second one counts as false.
  const interviews = trainsAs(me, 'interviewer') || bootstrap?.capabilities.intake === true;
  // False without the reporter's role, which leaves the header empty. Only the deaths list takes
  // this button, so someone who both reports and interviews gets the collection panel without it.
  const report = trainsAs(me, 'death_reporter') && (
    <Button size="sm" label={t('trainingReportDeath')} onPress={() => router.push(TRAINING_REPORTING_ROUTE)} />
  );
  return (
    <WebShell title={t('trainingInterview')}>
      <TrainingChecklistView area="interview" me={me} error={error} />
      {me && (
        <>
          {/* Supervisors return here from a correction; the interviewers' list has banners of its own. */}
          {!interviews && <CollectionBanners shownCases={[]} training />}
          {trainsAs(me, 'interview_supervisor') && <SupervisionPanel />}
          <Headline>{t('trainingWorkList')}</Headline>
          {interviews ? <CollectionPanel training /> : <DeathsListPanel headerAction={report} />}
        </>
      )}
    </WebShell>
  );
}
