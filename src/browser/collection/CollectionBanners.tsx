/** What the registration and the interview have handed over in the address. */
import { useLocalSearchParams, useRouter } from 'expo-router';
import { useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { Button } from '../../kit/phone/phoneControls';
import { useUiStyles } from '../../kit/phone/ui';
import { spacing, useTheme } from '../../kit/theme/theme';
import { t } from '../../language/i18n';
import { CodeNowButton } from '../../queue/CodeNowButton';
import { routeParam } from '../../shell/navigation';
import { type CaseListRow, isCoder } from '../deaths/deathRows';
import { intakeHref } from '../deaths/intakeRoutes';
import { useWebWorkspaceApi } from '../deaths/useWebWorkspaceApi';
import { useAppState } from '../session/appState';
import { Note, Paragraph } from '../shell/pageParts';

/**
 * Turns the address parameters into up to four messages: saved, submitted, a note on older
 * versions, and a case ready for coding. Each depends on its own flags, so several can show
 * together. Apart from the dismissed submission nothing is remembered here; the other messages
 * stay for as long as the address carries their parameters.
 */
const MAX_CASE_NUMBER = 64;

export function SubmitBanner({ text, hidden, onDismiss }: { text: string; hidden: boolean; onDismiss: () => void }) {
  const styles = useUiStyles();
  const { colors } = useTheme();
  if (hidden) return null;
  return (
    <View
      role="alert"
      aria-live="polite"
      style={[styles.card, styles.row, sheet.banner, { borderColor: colors.success }]}
    >
      <Text style={[styles.text, sheet.text, { color: colors.success }]}>{text}</Text>
      <Button kind="secondary" size="sm" label={t('dismiss')} onPress={onDismiss} />
    </View>
  );
}

function submittedText(submitted: string, id: string): string {
  if (submitted === 'correction') return t('correctionSubmitted');
  // The id comes from the address, where its length has no limit, so it is cut to 64 characters
  // before it is shown.
  return id ? t('interviewSubmittedId', { id: id.slice(0, MAX_CASE_NUMBER) }) : t('interviewSubmitted');
}

interface CollectionBannersProps {
  /** The deaths whose own cards are on the page. None while they load: a button must not vanish during its claim. */
  shownCases: readonly CaseListRow[] | undefined;
  /**
   * Passed on to the coding links, so that a training case opens in training.
   */
  training: boolean;
}

export function CollectionBanners({ shownCases, training }: CollectionBannersProps) {
  const { bootstrap, reload } = useAppState();
  const api = useWebWorkspaceApi(bootstrap?.csrf);
  const router = useRouter();
  const styles = useUiStyles();
  const params = useLocalSearchParams();
  const [dismissed, setDismissed] = useState('');
  const param = (name: string) => routeParam(params, name) ?? '';
  const isSet = (name: string) => param(name) === '1';

  const submitted = param('submitted');
  // Dismissal is remembered by kind and id. Once "1|A" is dismissed, a later "1|B" shows its
  // banner again.
  const bannerKey = `${submitted}|${param('submittedId')}`;
  const history = ['submissionHistoryNotice', ...(isSet('submissionLocked') ? ['submissionLockedNotice'] : [])];
  // `superseded` wins over the history notices. `submissionLocked` has no effect without
  // `submissionHistory`, because it only adds a second sentence to that notice.
  const notices = isSet('superseded') ? ['supersededInterviewNotice'] : isSet('submissionHistory') ? history : [];
  // A blank id becomes empty after trimming, and the card then shows its note without the button.
  const vaSid = param('readyVaSid').trim();
  // Undefined while the list loads, which hides the card below. An empty list gives true, so a
  // page that shows no deaths offers the card; a list that holds the ready case gives false, since
  // that case has its own card.
  const lacksOwnCard = shownCases?.every(({ unique_id }) => unique_id !== param('readyUniqueId'));

  return (
    <>
      {isSet('saved') && (
        <View role="alert" style={styles.card}>
          <Paragraph>{t('registrationSaved')}</Paragraph>
        </View>
      )}
      {['1', 'correction'].includes(submitted) && (
        <SubmitBanner
          text={submittedText(submitted, param('submittedId'))}
          hidden={dismissed === bannerKey}
          onDismiss={() => setDismissed(bannerKey)}
        />
      )}
      {notices.length > 0 && (
        <Text role="alert" style={styles.muted}>
          {notices.map((key) => t(key)).join(' ')}
        </Text>
      )}
      {isSet('canCodeNow') && lacksOwnCard && (
        <View style={styles.card}>
          <Note>{t('readyForCodeOnWeb')}</Note>
          {api && vaSid && isCoder(bootstrap) ? (
            <CodeNowButton
              api={api}
              vaSid={vaSid}
              onOpen={(id) =>
                router.push(intakeHref('coding', training, { vaSid: id, mode: 'coding', training: training && '1' }))
              }
              onAccessLost={() => void reload().then(() => router.replace(intakeHref('coding', training)))}
            />
          ) : null}
        </View>
      )}
    </>
  );
}

const sheet = StyleSheet.create({
  banner: { borderWidth: 1, paddingVertical: spacing.sm },
  text: { flexGrow: 1, flexShrink: 1, flexBasis: 180, fontWeight: '700' },
});
