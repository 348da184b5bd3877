/** For the staff of a mentoring institution: its districts, their own roles there, and its roster. */
import { type Href, useRouter } from 'expo-router';
import { Text } from 'react-native';
import { useAppState } from '../../browser/session/appState';
import { guardedNavigate } from '../../browser/shell/navigationGuard';
import { Card, ErrorLine, Headline, Note } from '../../browser/shell/pageParts';
import { WebShell } from '../../browser/shell/WebShell';
import { browserErrorText } from '../../kit/browserErrorText';
import { BulletItem } from '../../kit/choices';
import { Row, useUiStyles } from '../../kit/phone/ui';
import { t } from '../../language/i18n';
import { useLoad } from '../../lib/useLoad';
import type { AccessProject } from '../../model/access';
import type { ClientBootstrap } from '../../server/browser/intakeRequests';
import { getMentoringSummary } from '../../server/browser/mentoringRequests';
import { ROLE_MARKER, RoleChips, RoleSentence } from '../../shell/RoleChip';
import { describeProjectGrantRows, openServerPage, projectActionItems } from '../../shell/roles';
import { ContextualHelpBanner } from '../../workspace/help/ContextualHelpBanner';
import { Line, SmallButton, Stack, Subheading } from '../adminParts';
import { replyOf } from '../adminRequest';
import { InstituteStaffRoster } from './InstituteStaffRoster';
import { assignedProjects, type MentorInstitute, type MentoringSummary } from './mentoringRules';
import { Tag } from './Tag';

export function MentoringScreen() {
  const { bootstrap } = useAppState();
  return <WebShell title="Mentoring Institution">{bootstrap && <Mentoring bootstrap={bootstrap} />}</WebShell>;
}

function Mentoring({ bootstrap }: { bootstrap: ClientBootstrap }) {
  const { csrf, user, access } = bootstrap;
  const { data, error, loading } = useLoad([], () => replyOf<MentoringSummary>(getMentoringSummary(csrf)), {
    version: bootstrap,
    errorText: browserErrorText,
  });
  const institutes = data?.institutes ?? [];
  const projects = assignedProjects(access.projects, institutes);
  return (
    <>
      <ContextualHelpBanner screen="mentoring" />
      <Guide userId={user.user_id} />
      {loading && <Note>{t('loading')}</Note>}
      <ErrorLine>{error?.text}</ErrorLine>
      {!loading && !error && institutes.length === 0 && (
        <Card>
          <Headline>No Mentoring Institution Membership</Headline>
          <Note>
            {
              'Your account is not currently linked to any Mentoring Institution. If you are medical college faculty or resident staff, contact your Institute Admin or a platform administrator.'
            }
          </Note>
        </Card>
      )}
      {institutes.length > 0 && (
        <>
          <Headline>
            {institutes.length > 1
              ? 'My Mentoring Institutions & Supported Districts'
              : 'My Mentoring Institution & Supported Districts'}
          </Headline>
          {institutes.map((institute) => (
            <InstituteCard key={institute.institute_code} institute={institute} />
          ))}
          <Headline>{'My Assigned District Roles & Areas'}</Headline>
          {projects.length === 0 && (
            <Note>
              {
                'Your account is linked to your Mentoring Institution, but no District or Block role has been assigned yet. Ask the District Programme Manager or Project Lead of your supported district to assign your Coding, Review, or Viewer role.'
              }
            </Note>
          )}
          {projects.map((project) => (
            <AssignedProject key={project.project_id} project={project} roles={access.roles} />
          ))}
        </>
      )}
      {institutes
        .filter(({ is_admin }) => is_admin)
        .map((institute) => (
          <InstituteStaffRoster
            key={institute.institute_code}
            institute={institute}
            csrf={csrf}
            languages={data?.languages ?? []}
            currentUserId={user.user_id}
            isPlatformAdmin={access.is_admin}
          />
        ))}
    </>
  );
}

const GUIDE = [
  'Your Medical College or Mentoring Institution supports linked districts by coding causes of death (3. Coding), reviewing coded cases for quality assurance (4. Review), testing coding configurations, or viewing district progress with names (5. Summary Reports).',
  "Institute Admins manage the college's faculty and resident roster here. District Programme Managers or Project Leads assign specific district or block roles (Within Area) to each mentor.",
];

const Guide = ({ userId }: { userId: string }) => (
  <Card>
    <Headline>Mentoring Institution Guide</Headline>
    {GUIDE.map((paragraph) => (
      <Line key={paragraph}>{paragraph}</Line>
    ))}
    <Row>
      <SmallButton
        label="Help & Guide for Mentoring Staff"
        onPress={() => openServerPage(userId, '/help/mentoring-institutes')}
      />
    </Row>
  </Card>
);

function InstituteCard({ institute }: { institute: MentorInstitute }) {
  const { institute_name, institute_code, is_admin, districts } = institute;
  return (
    <Card>
      <Row>
        <Subheading>{institute_name}</Subheading>
        <Tag label={institute_code} />
        <Tag tone="accent" label={is_admin ? 'Institute Admin' : 'Faculty / Mentor Staff'} />
      </Row>
      <Stack>
        <Note>Supported Districts:</Note>
        {!districts?.length && <Line>No districts attached yet.</Line>}
        {districts?.map(({ org_unit_id, unit_name, unit_code, project_name }) => (
          <BulletItem key={org_unit_id}>{`${unit_name} (${unit_code}) in ${project_name}`}</BulletItem>
        ))}
      </Stack>
    </Card>
  );
}

const SHORTCUTS = { coding: '3. Coding', reviewing: '4. Review', organization: 'Organization' };

function AssignedProject({ project, roles }: { project: AccessProject; roles: readonly string[] }) {
  const styles = useUiStyles();
  const router = useRouter();
  const actions = projectActionItems(project, roles);
  const open = (page: Href) => guardedNavigate(() => router.push(page));
  return (
    <Card>
      <Subheading>{`${project.project_name} (${project.project_id})`}</Subheading>
      <Stack>
        <Note>{'Assigned Roles & Coverage:'}</Note>
        {describeProjectGrantRows(project.grants, project.sites, t).map(({ role, scope, suffix, line }) => (
          <RoleChips key={line}>
            <RoleSentence
              k="homeRoleWithScope"
              params={{ role: ROLE_MARKER, scope }}
              roles={[{ role }]}
              textStyle={styles.muted}
            />
            {suffix ? <Text style={styles.muted}>{suffix}</Text> : null}
          </RoleChips>
        ))}
      </Stack>
      <Row>
        {Object.entries(SHORTCUTS).map(([key, label]) => {
          const action = actions.find((item) => item.key === key);
          return (
            action && (
              <SmallButton
                key={key}
                kind={key === 'coding' ? 'primary' : 'secondary'}
                label={label}
                onPress={() => open({ pathname: action.pathname, params: action.params } as Href)}
              />
            )
          );
        })}
        <SmallButton label={t('navStatistics')} onPress={() => open('/statistics')} />
      </Row>
    </Card>
  );
}
