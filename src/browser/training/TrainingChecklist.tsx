/*
 * Shows the card that tells a trainee what to do in one training area, and builds page frames that
 * carry this card on top. The view takes the trainee's data and error as props, so a page that has
 * loaded them already can hand them on, while the wrapper around it loads them itself. For
 * interviews the steps follow from the trainee's roles; the other two areas have one fixed step
 * each.
 */
import { View } from 'react-native';
import { BulletItem } from '../../kit/choices';
import { Button } from '../../kit/phone/phoneControls';
import { Row, useUiStyles } from '../../kit/phone/ui';
import { t } from '../../language/i18n';
import { openServerPage } from '../../shell/roles';
import { useAppState } from '../session/appState';
import { ErrorLine, Headline, Note } from '../shell/pageParts';
import { WebShell, type WebShellProps } from '../shell/WebShell';
import { coderSlotOf, type TrainingArea, type TrainingMe, trainsAs, useTrainingMe } from './useTrainingMe';

const INTERVIEW_STEPS = [
  ['death_reporter', 'trainingInterviewDeathReporter'],
  ['interviewer', 'trainingInterviewInterviewer'],
  ['interview_supervisor', 'trainingInterviewSupervisor'],
] as const;

/**
 * The steps keep the order of the table, whatever order the participations come in. While `me` is
 * undefined no role matches, so the interview list is empty.
 */
function stepsOf(area: TrainingArea, me: TrainingMe | undefined): string[] {
  if (area === 'interview') return INTERVIEW_STEPS.filter(([role]) => trainsAs(me, role)).map(([, key]) => key);
  return [area === 'coding' ? 'trainingCodingStep' : 'trainingReviewStep'];
}

export function CoderSlot({ me }: { me: TrainingMe | undefined }) {
  // Null and a missing slot both come back as undefined, so a slot of 0 still gets its note.
  const slot = coderSlotOf(me);
  return slot === undefined ? null : <Note>{t('trainingCoderSlot', { slot })}</Note>;
}

interface ChecklistProps {
  area: TrainingArea;
  me: TrainingMe | undefined;
  error: string;
}

export function TrainingChecklistView({ area, me, error }: ChecklistProps) {
  // Only the review button needs this, for the user id; without a bootstrap the button is left
  // out.
  const { bootstrap } = useAppState();
  return (
    <View style={useUiStyles().card}>
      <Headline>{t('trainingChecklist')}</Headline>
      <Note>{t('trainingOnlyHere')}</Note>
      <ErrorLine>{error}</ErrorLine>
      {stepsOf(area, me).map((key) => (
        <BulletItem key={key}>{t(key)}</BulletItem>
      ))}
      {area === 'coding' && <CoderSlot me={me} />}
      {area === 'review' && bootstrap && (
        <Row>
          <Button
            kind="secondary"
            size="sm"
            label={t('trainingReadReport')}
            onPress={() => openServerPage(bootstrap.user.user_id, '/data-management/training')}
          />
        </Row>
      )}
    </View>
  );
}

export function TrainingChecklist({ area }: { area: TrainingArea }) {
  const { me, error } = useTrainingMe();
  return <TrainingChecklistView area={area} me={me} error={error} />;
}

/** Makes a page frame with the area's checklist on top. Call it once, not while rendering. */
export const TrainingShell = (area: TrainingArea) =>
  // biome-ignore lint/correctness/noComponentHookFactories: the queue takes its frame as a component
  function TrainingAreaShell({ children, ...page }: WebShellProps) {
    // Each call of `TrainingShell` makes a new component type, and React remounts everything below
    // a type that has changed.
    return (
      <WebShell {...page}>
        <TrainingChecklist area={area} />
        {children}
      </WebShell>
    );
  };
