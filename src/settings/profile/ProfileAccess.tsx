/** Who the user is to the server, and what it lets them do in each project. */
import { useIsFocused } from 'expo-router';
import { Text } from 'react-native';
import { useAppState } from '../../app-state/appState';
import { useIcd11DorisPreference } from '../../app-state/icd11Doris';
import { useUnlocked } from '../../app-state/useUnlocked';
import { heading } from '../../kit/accessibility';
import { Button, FieldHint } from '../../kit/phone/phoneControls';
import { Card, Notice } from '../../kit/phone/phoneLists';
import { Screen, useUiStyles } from '../../kit/phone/ui';
import { useShell } from '../../kit/shellContext';
import { formatWhen } from '../../language/dateText';
import { t } from '../../language/i18n';
import { useLoad } from '../../lib/useLoad';
import { isOrvoVariant } from '../../server/variant';
import { accessProfileDisplayText, SEPARATOR } from './accessLabels';
import { type LoadedProfile, loadAccessProfile, profileAccountAvailable } from './loadAccessProfile';
import { type ProfileProject, profileQuestionnaireLanguages } from './savedProfile';

type Loaded<Kind> = Extract<LoadedProfile, { kind: Kind }>;

function useProfileAccess() {
  const { accounts, slot } = useAppState();
  const shell = useShell();
  const userId = shell.userId ?? '';
  const account = accounts.find(({ user_id }) => user_id === userId);
  const available = useUnlocked(userId) && profileAccountAvailable(account);
  const server = account?.standalone ? undefined : shell.server;
  const { offline } = shell.sync;
  const digest = account?.coding_history_access;
  const { data, loading, reload } = useLoad(
    available ? [userId, slot, server] : null,
    async () => ({ ...(await loadAccessProfile(userId, slot, server, offline)), knownDigest: digest }),
    { paused: !useIsFocused(), version: offline },
  );
  // While a case or a registration is open, the account stays as it was, and the profile may be newer.
  const isOutdated = data?.kind === 'server' && ![data.profile.accessDigest, data.knownDigest].includes(digest);
  return { available, shown: isOutdated ? undefined : data, loading, reload };
}

const Headline = ({ text }: { text: string }) => (
  <Text {...heading(2)} style={useUiStyles().headline}>
    {text}
  </Text>
);

const Line = ({ label, value, selectable = false }: { label: string; value: string; selectable?: boolean }) => (
  <Text selectable={selectable} style={useUiStyles().text}>{`${t(label)}: ${value}`}</Text>
);

function StandaloneProfile({ loaded: { name, profile } }: { loaded: Loaded<'standalone'> }) {
  const line = (label: string, value: string) => <Line label={label} value={value || t('profileNotSaved')} />;
  return (
    <Card>
      <Headline text={profile?.name || name} />
      <Line label="profileMode" value={t('profileStandalone')} />
      <Line label="profileServer" value={t('profileDisabled')} />
      {profile ? (
        <>
          {line('profileDesignation', profile.designation)}
          {line('profileFacility', profile.facility_name)}
          {line('profileCountry', profile.country)}
          {line('profileState', profile.state)}
          {line('profileUnitCode', profile.org_code)}
        </>
      ) : (
        <Notice>{t('profileOfflineNotSaved')}</Notice>
      )}
    </Card>
  );
}

function ProjectCard({ project, languages }: { project: ProfileProject; languages: string | undefined }) {
  const styles = useUiStyles();
  const line = (label: string, value: string) => <Line label={label} value={accessProfileDisplayText(value)} />;
  return (
    <Card>
      <Headline text={project.name} />
      <Text style={styles.text}>{project.rights.map(accessProfileDisplayText).join('\n')}</Text>
      {line('profileIntake', project.intake)}
      {line('profileCodingMode', project.codingMode)}
      {line('profileClassification', project.classification)}
      {line('profileCodingScope', project.codingScope)}
      {line('profileProjectSelfCoding', project.selfCoding)}
      {isOrvoVariant() && line('profileLocalCoding', project.localCoding)}
      {languages ? (
        <Line
          label="profileQuestionnaireLanguages"
          value={languages.split(', ').map(accessProfileDisplayText).join(', ')}
        />
      ) : (
        <FieldHint>{t('profileQuestionnaireLanguagesNotSaved')}</FieldHint>
      )}
    </Card>
  );
}

const ServerProfile = ({ loaded: { profile, current, reference } }: { loaded: Loaded<'server'> }) => (
  <>
    <Card>
      <Headline text={profile.name} />
      <Line label="profileMode" value={t(profile.slot === 'demo' ? 'profileDemo' : 'profileServerEnrolled')} />
      <Line label="profileServer" value={profile.server} selectable />
      <FieldHint>
        {t(current ? 'profileCurrent' : 'profileSavedOnPhone') + SEPARATOR + formatWhen(profile.refreshedAt)}
      </FieldHint>
      <Line label="profileRoles" value={profile.roles.map(accessProfileDisplayText).join(', ') || t('profileNone')} />
      <Line label="profileCodingLanguages" value={profile.codingLanguages.join(', ') || t('profileNotSupplied')} />
    </Card>
    {profile.projects.length === 0 && <FieldHint>{t('profileNoProjectAccess')}</FieldHint>}
    {profile.projects.map((project) => (
      <ProjectCard
        key={project.id}
        project={project}
        languages={profileQuestionnaireLanguages(project.id, reference)}
      />
    ))}
  </>
);

function CodingTools() {
  const { ready, enabled } = useIcd11DorisPreference();
  return (
    <Card>
      <Line
        label="profileDeviceCodingTools"
        value={t(!ready ? 'profileLoading' : enabled ? 'profileOn' : 'profileOff')}
      />
      <FieldHint>{t('profileDeviceSwitchNote')}</FieldHint>
    </Card>
  );
}

export function ProfileAccess() {
  const { available, shown, loading, reload } = useProfileAccess();
  return (
    <Screen title={t('profileAccessTitle')} textOnly>
      {!available && <Notice tone="warning">{t('profileAccessSignInRequired')}</Notice>}
      {available && !shown && <FieldHint>{t(loading ? 'profileAccessLoading' : 'profileAccessUnavailable')}</FieldHint>}
      {available && !shown && !loading && <Button kind="secondary" label={t('retry')} onPress={() => void reload()} />}
      {shown?.kind === 'standalone' && <StandaloneProfile loaded={shown} />}
      {shown?.kind === 'server' && <ServerProfile loaded={shown} />}
      {shown && <CodingTools />}
    </Screen>
  );
}
