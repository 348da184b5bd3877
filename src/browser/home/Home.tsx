/** The signed-in user's home: what waits for them in each role, and the ways to everything else. */
import { type Href, useRouter } from 'expo-router';
import { useState } from 'react';
import { StyleSheet, Text, TextInput, View } from 'react-native';
import { Chevron, FoldButton } from '../../kit/desk/formKit';
import { Button } from '../../kit/phone/phoneControls';
import { Row, useUiStyles } from '../../kit/phone/ui';
import { controls, spacing, useTheme } from '../../kit/theme/theme';
import { t } from '../../language/i18n';
import { useLoad } from '../../lib/useLoad';
import type { ClientBootstrap } from '../../server/browser/intakeRequests';
import { createWebWorkspaceTransport } from '../../server/browser/workspaceTransport';
import { hasAnyRoleOrProject, openServerPage, statisticsAllowed } from '../../shell/roles';
import { ContextualHelpBanner } from '../../workspace/help/ContextualHelpBanner';
import { KpiStrip } from '../shell/KpiStrip';
import { Headline, Note, Paragraph } from '../shell/pageParts';
import { WebShell } from '../shell/WebShell';
import { BLOCK_PAGES, type HomeSummary, lacksCodingWork, opensCasesById, quickLinks, roleBlocks } from './homeRules';
import { MentorFeedbackPanel } from './MentorFeedbackPanel';
import { RoleBlocks } from './RoleBlocks';

/**
 * Counted by the text field before trimming, so spaces pasted around an identifier use up part of
 * it.
 */
const MAX_CASE_ID = 128;

interface SessionProps {
  session: ClientBootstrap;
}

/**
 * `Work` is mounted only for an account with a role or project, so the home summary isn't
 * requested for others. The mentors' panel depends on the coder role alone.
 */
export const Home = ({ session }: SessionProps) => (
  <WebShell title={t('workspaceTitle')}>
    <ContextualHelpBanner screen="home" />
    <Headline>{t('homeWelcomeTitle', { name: session.user.name })}</Headline>
    {session.access.roles.includes('coder') && <MentorFeedbackPanel csrf={session.csrf} />}
    {hasAnyRoleOrProject(session) ? <Work session={session} /> : <NoRoles session={session} />}
  </WebShell>
);

function Work({ session }: SessionProps) {
  const router = useRouter();
  // Loads again when the session's `csrf` object changes. An empty reply counts as a summary
  // without blocks and not as a failure.
  const { data, error, loading } = useLoad(
    [session.csrf],
    async (): Promise<HomeSummary> => (await createWebWorkspaceTransport(session.csrf)('/api/v1/me/home')) ?? {},
  );
  // Empty while loading and after a failure too. The page then lacks its counts and the progress
  // card, but the links below work, since they are made from the session alone.
  const blocks = data?.blocks ?? {};
  return (
    <>
      {loading && <Note>{t('loading')}</Note>}
      {error && <Note>{t('homeCountsUnavailable')}</Note>}
      <RoleBlocks
        blocks={roleBlocks(blocks, (key) => router.push(BLOCK_PAGES[key] as Href))}
        projects={session.access.projects}
      />
      {blocks.progress ? <Progress session={session} /> : null}
      <Links session={session} />
    </>
  );
}

/**
 * The strip of figures is mounted only while the card is open. A closed card therefore costs no
 * request, and opening it again mounts the strip anew. The statistics button also needs the
 * session to allow it.
 */
function Progress({ session }: SessionProps) {
  const styles = useUiStyles();
  const router = useRouter();
  const [open, setOpen] = useState(false);
  return (
    <View style={[styles.card, !open && sheet.closed]}>
      <FoldButton
        label={t(open ? 'homeHideProgress' : 'homeShowProgress')}
        expanded={open}
        onPress={() => setOpen(!open)}
        style={sheet.fold}
      >
        <Text style={styles.headline}>{t('homeBlockProgress')}</Text>
        <Chevron expanded={open} />
      </FoldButton>
      {open && <KpiStrip csrf={session.csrf} />}
      {open && statisticsAllowed(session) && (
        <Row>
          <Button kind="secondary" size="sm" label={t('navStatistics')} onPress={() => router.push('/statistics')} />
        </Row>
      )}
    </View>
  );
}

function Links({ session }: SessionProps) {
  const router = useRouter();
  const { colors } = useTheme();
  const [fieldShown, setFieldShown] = useState(false);
  // The label key is also the React key, so no two links in the row may share one.
  const link = (labelKey: string, onPress: () => void) => (
    <Button key={labelKey} variant="ghost" size="sm" labelColor={colors.accent} label={t(labelKey)} onPress={onPress} />
  );
  // Pages of the server are opened with the user's id through `openServerPage`; the app's own
  // pages go through the router.
  const links = quickLinks(session).map(({ labelKey, path, onServer }) =>
    link(labelKey, () => (onServer ? openServerPage(session.user.user_id, path) : router.push(path as Href))),
  );
  // `map` has just made this array, so adding to it changes nothing that is shared. Once pressed,
  // the link gives way to the text field, which stays for as long as this component is mounted. If
  // it was the only link, the row goes as well.
  if (opensCasesById(session) && !fieldShown) links.push(link('homeOpenCaseById', () => setFieldShown(true)));
  return (
    <>
      {links.length > 0 && <Row>{links}</Row>}
      {fieldShown && <OpenCase />}
      {lacksCodingWork(session) && <Note>{t('codingReviewPending')}</Note>}
    </>
  );
}

/**
 * Opens a case by a typed identifier, in view mode. Whether the case exists is not checked here.
 */
function OpenCase() {
  const styles = useUiStyles();
  const { colors } = useTheme();
  const router = useRouter();
  const [text, setText] = useState('');
  // " 12 " becomes "12", and blanks alone become an empty text, which disables the button.
  const vaSid = text.trim();
  // The check is needed besides the disabled button, because Enter in the field calls this
  // directly.
  const open = () => vaSid && router.push({ pathname: '/workspace', params: { vaSid, mode: 'view' } });
  return (
    <Row>
      <TextInput
        autoFocus
        autoCapitalize="none"
        accessibilityLabel={t('caseIdentifier')}
        placeholder={t('caseIdentifier')}
        placeholderTextColor={colors.textMuted}
        maxLength={MAX_CASE_ID}
        value={text}
        onChangeText={setText}
        onSubmitEditing={open}
        style={[styles.input, sheet.field, { outlineColor: colors.focus }]}
      />
      <Button size="sm" label={t('viewCase')} disabled={!vaSid} onPress={open} />
    </Row>
  );
}

/**
 * An account without roles or projects still gets the settings and the help, and demo coding where
 * the session says that it is available.
 */
function NoRoles({ session: { user, access } }: SessionProps) {
  const router = useRouter();
  return (
    <View style={useUiStyles().card}>
      <Headline>{t('homeNoRolesTitle')}</Headline>
      <Paragraph>{t('homeNoRolesDescription')}</Paragraph>
      <Note>{t('codingReviewPending')}</Note>
      <Row>
        <Button size="sm" label={t('navSettings')} onPress={() => router.push('/settings')} />
        <Button
          kind="secondary"
          size="sm"
          label={t('homeOpenHelp')}
          onPress={() => openServerPage(user.user_id, '/help')}
        />
        {access.demo_coding.available && (
          <Button
            kind="secondary"
            size="sm"
            label={t('homePracticeDemoCoding')}
            onPress={() => router.push('/coding')}
          />
        )}
      </Row>
    </View>
  );
}

/**
 * The fold button keeps the minimum touch height; its negative top margin takes back some of the
 * space that this adds to the card.
 */
const sheet = StyleSheet.create({
  closed: { paddingBottom: spacing.xs },
  fold: {
    minHeight: controls.minTouchTarget,
    marginTop: -spacing.xs,
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'space-between',
  },
  field: { flex: 1, minWidth: 160 },
});
