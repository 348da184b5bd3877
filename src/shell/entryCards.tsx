/** Rows that lead into training, supervision and the lists of cases to code, for every screen that offers them. */
import type { ReactNode } from 'react';
import { Text } from 'react-native';
import { refreshAccessSummary } from '../accounts/accessRefresh';
import { authedRequest } from '../accounts/authedRequest';
import { useAppState } from '../app-state/appState';
import { useIcd11DorisPreference } from '../app-state/icd11Doris';
import { icons } from '../kit/icons';
import { Button, ErrorText } from '../kit/phone/phoneControls';
import { Card, ListRow, Notice, SeparatedRows } from '../kit/phone/phoneLists';
import { useUiStyles } from '../kit/phone/ui';
import { displayProjectName } from '../kit/projectName';
import { useAction } from '../kit/useAction';
import { usePush } from '../kit/usePush';
import { t } from '../language/i18n';
import { TRAINING_ROUTES } from '../server/training';
import { SUPERVISION_ROUTE, SUPERVISOR_REVISION_ROUTE } from './navigation';

export { displayProjectName, SUPERVISION_ROUTE, SUPERVISOR_REVISION_ROUTE };

const useOpen = () => {
  const push = usePush();
  return (pathname: string, params: Record<string, string>) => push({ pathname, params });
};

export const TrainingNotice = () => <Notice>{`${t('trainingMode')} · ${t('trainingPractice')}`}</Notice>;

export function TrainingCodingEntry({ userId }: { userId: string }) {
  const open = useOpen();
  return (
    <Card grouped testID="training-coding-entry">
      <ListRow
        icon={icons.code}
        label={t('trainingMode')}
        secondary={t('trainingCoding')}
        onPress={() => open(TRAINING_ROUTES.coding, { userId })}
      />
    </Card>
  );
}

/** Tells what training shows and starts it; the reloaded account then decides what its screens show next. */
export function TrainingOnboarding({ userId }: { userId: string }) {
  const styles = useUiStyles();
  const { reload } = useAppState();
  const { busy, message, attempt } = useAction();

  const start = () =>
    attempt(async () => {
      await authedRequest(userId, '/api/v1/training/me/start', { method: 'POST' });
      await refreshAccessSummary(userId);
      await reload();
    });
  return (
    <Card testID="training-onboarding" label={t('trainingMode')}>
      <Text style={styles.text}>{t('trainingPractice')}</Text>
      <Text style={styles.text}>{t('trainingConfidentialCases')}</Text>
      <Text style={styles.text}>{t('trainingConfidentialMedia')}</Text>
      <ErrorText text={message} />
      <Button label={t('trainingStart')} loading={busy} onPress={() => void start()} />
    </Card>
  );
}

export function SupervisionEntry({ userId }: { userId: string }) {
  const open = useOpen();
  return (
    <Card grouped testID="supervision-entry">
      <ListRow
        icon={icons.review}
        label={t('homeBlockSupervisor')}
        secondary={t('supervisionPhoneHint')}
        onPress={() => open(SUPERVISION_ROUTE, { userId })}
      />
    </Card>
  );
}

export function ReviewEntry({ userId }: { userId: string }) {
  const open = useOpen();
  return (
    <Card grouped>
      <ListRow icon={icons.review} label={t('navVaReview')} onPress={() => open('/reviewing', { userId })} />
    </Card>
  );
}

export function LocalCasesRow({ userId }: { userId: string }) {
  const open = useOpen();
  const { enabled } = useIcd11DorisPreference();
  return (
    <ListRow
      icon={icons.localCases}
      label={t('localCases')}
      disabled={!enabled}
      onPress={() => open('/offline-coding', { userId })}
    />
  );
}

interface CodingCaseChipsProps {
  userId: string;
  /** Cases can be coded on this phone. */
  canLocal: boolean;
  offline: boolean;
  /** Stands above the rows. */
  leading?: ReactNode;
}

export function CodingCaseChips({ userId, canLocal, offline, leading }: CodingCaseChipsProps) {
  const open = useOpen();
  return (
    <Card grouped testID="coding-case-lists">
      {leading}
      <SeparatedRows icon>
        {canLocal && <LocalCasesRow userId={userId} />}
        <ListRow
          icon={icons.onlineCases}
          label={t('onlineCases')}
          disabled={offline}
          onPress={() => open('/coding', { userId })}
        />
        <ListRow
          icon={icons.codedCases}
          label={t('myCodedCases')}
          onPress={() => open('/coding', { userId, initialHistory: '1' })}
        />
      </SeparatedRows>
    </Card>
  );
}
