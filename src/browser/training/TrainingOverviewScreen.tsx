/*
 * Shows a trainee's sessions, the notice on confidentiality and a button for each area that is
 * open to them. The loaded data decides what appears, and a user without participations sees one
 * line of text. Starting the training sends a request whose reply replaces that data through
 * `setMe`, and then the app state is loaded again.
 */
import { useRouter } from 'expo-router';
import { View } from 'react-native';
import { browserErrorText } from '../../kit/browserErrorText';
import { Button } from '../../kit/phone/phoneControls';
import { useUiStyles } from '../../kit/phone/ui';
import { useAction } from '../../kit/useAction';
import { t } from '../../language/i18n';
import { startTraining, TRAINING_ROUTES } from '../../server/training';
import { useAppState } from '../session/appState';
import { ErrorLine, Headline, Note, Paragraph } from '../shell/pageParts';
import { WebShell } from '../shell/WebShell';
import { CoderSlot } from './TrainingChecklist';
import { type TrainingArea, type TrainingMe, trainingMeOf, useTrainingMe } from './useTrainingMe';

/**
 * The keys also serve `isArea` as the list of known areas, so an area added here is let through by
 * the filter too.
 */
const AREA_LABELS: Record<TrainingArea, string> = {
  interview: 'trainingInterview',
  coding: 'trainingCoding',
  review: 'trainingReview',
};
/**
 * Typed as unknown so that `includes` accepts any string, null or undefined.
 */
const SESSION_TYPES: unknown[] = ['interviewer', 'coder', 'self_coding'];

/**
 * `Object.hasOwn` ignores inherited names, so "toString" is no area. Names that fail here get no
 * button, as there is neither a label nor a route for them.
 */
const isArea = (name: string): name is TrainingArea => Object.hasOwn(AREA_LABELS, name);

/**
 * An unknown type gives undefined rather than a raw translation key, and the caller then leaves
 * the note out.
 */
export const sessionTypeLabel = (type: string | null | undefined): string | undefined =>
  SESSION_TYPES.includes(type) ? t(`trainingType_${type}`) : undefined;

export function ConfidentialityNotice() {
  return (
    <View accessibilityRole="summary" aria-label={t('trainingConfidentialTitle')} style={useUiStyles().card}>
      <Headline>{t('trainingConfidentialTitle')}</Headline>
      <Paragraph>{t('trainingConfidentialCases')}</Paragraph>
      <Paragraph>{t('trainingConfidentialMedia')}</Paragraph>
    </View>
  );
}

function Sessions({ me, onStarted }: { me: TrainingMe; onStarted: (me: TrainingMe) => void }) {
  const { bootstrap, reload } = useAppState();
  const { busy, message, attempt } = useAction();
  // One entry for each session code, so two roles in the same session do not list it twice. The
  // later participation supplies the name and type, while the entry keeps the place of the first.
  const sessions = new Map(me.participations.map((participation) => [participation.session_code, participation]));
  const start = async () => {
    // The reply is shown before the reload begins, so the card need not wait for it. If the
    // request fails, neither step runs and the start button stays.
    onStarted(trainingMeOf(await startTraining(bootstrap?.csrf)));
    await reload();
  };
  return (
    <View style={useUiStyles().card}>
      {[...sessions].map(([code, { session_name: name, session_type }]) => {
        const type = sessionTypeLabel(session_type);
        return (
          <View key={code}>
            <Headline>{t('trainingSession', { code, name })}</Headline>
            {type && <Note>{t('trainingSessionType', { type })}</Note>}
          </View>
        );
      })}
      <CoderSlot me={me} />
      {me.pending ? (
        <Button label={t('trainingStart')} loading={busy} onPress={() => attempt(start, browserErrorText)} />
      ) : (
        <Note>{t('trainingStarted')}</Note>
      )}
      <ErrorLine>{message}</ErrorLine>
    </View>
  );
}

export function TrainingOverviewScreen() {
  // With neither data nor an error the page says that it is loading; after a failed first load
  // only the error stands there.
  const { me, error, setMe } = useTrainingMe();
  const router = useRouter();
  const styles = useUiStyles();
  return (
    <WebShell title={t('trainingTitle')}>
      <ErrorLine>{error}</ErrorLine>
      {!me && !error && <Note>{t('loading')}</Note>}
      {me?.participations.length === 0 && <Paragraph>{t('trainingNone')}</Paragraph>}
      {me && me.participations.length > 0 && (
        <>
          <ConfidentialityNotice />
          <Sessions me={me} onStarted={setMe} />
          <View style={styles.card}>
            <Headline>{t('trainingAreasTitle')}</Headline>
            {me.areas.filter(isArea).map((area) => (
              <Button
                key={area}
                kind="secondary"
                label={`${t('trainingOpen')}: ${t(AREA_LABELS[area])}`}
                onPress={() => router.push(TRAINING_ROUTES[area])}
              />
            ))}
          </View>
        </>
      )}
    </WebShell>
  );
}
