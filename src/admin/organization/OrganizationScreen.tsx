/** The signed-in user's roles and place in each of their projects. */
import { useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { useAppState } from '../../browser/session/appState';
import { Card, ErrorLine, Note } from '../../browser/shell/pageParts';
import { WebShell } from '../../browser/shell/WebShell';
import { browserErrorText } from '../../kit/browserErrorText';
import { Chevron, FoldButton } from '../../kit/desk/formKit';
import { Row, useUiStyles } from '../../kit/phone/ui';
import { controls, spacing } from '../../kit/theme/theme';
import { t } from '../../language/i18n';
import { useLoad } from '../../lib/useLoad';
import type { CsrfContext } from '../../model/errors';
import { RoleSentence } from '../../shell/RoleChip';
import { ContextualHelpBanner } from '../../workspace/help/ContextualHelpBanner';
import { Line, Stack, Subheading } from '../adminParts';
import { useTransport } from '../adminRequest';
import { getMyOrganization, type OrgProject } from './api';
import { OrgTree, RoleSummary } from './OrgTree';
import { asRoles, projectHeader, roleSummary, startsFolded } from './orgModel';
import { useOpenedUnits } from './useOpenedUnits';

export function OrganizationScreen() {
  const { bootstrap } = useAppState();
  return <WebShell title={t('organizationTitle')}>{bootstrap && <Organization csrf={bootstrap.csrf} />}</WebShell>;
}

function Organization({ csrf }: { csrf: CsrfContext }) {
  const request = useTransport(csrf);
  const units = useOpenedUnits(request);
  const { data: projects, error } = useLoad([], () => getMyOrganization(request), {
    version: request,
    errorText: browserErrorText,
  });
  return (
    <>
      <ContextualHelpBanner screen="organization" />
      {!projects && !error && <Note>{t('loading')}</Note>}
      <ErrorLine>{error?.text}</ErrorLine>
      {projects?.length === 0 && !error && <Note>{t('orgNoProjects')}</Note>}
      {projects?.map((project) => (
        <ProjectCard key={project.project_id} project={project} {...units} />
      ))}
    </>
  );
}

function ProjectCard({ project, opened, toggle }: { project: OrgProject } & ReturnType<typeof useOpenedUnits>) {
  const styles = useUiStyles();
  const [folded, setFolded] = useState(startsFolded(project));
  const header = projectHeader(project);
  const sites = project.my_positions?.sites ?? [];
  return (
    <Card>
      <FoldButton
        label={t(folded ? 'orgShowProject' : 'orgHideProject', { project: header })}
        expanded={!folded}
        onPress={() => setFolded(!folded)}
        style={sheet.header}
      >
        <View style={sheet.summary}>
          <Text style={styles.headline}>{header}</Text>
          <RoleSummary project={project} />
        </View>
        <Chevron expanded={!folded} />
      </FoldButton>
      {!folded && sites.length > 0 && (
        <Stack>
          <Subheading>{t('orgSitesHeading')}</Subheading>
          {sites.map(({ site_id, site_name, roles }) => (
            <Row key={site_id}>
              <Line strong>{site_name}</Line>
              <RoleSentence k="orgYouRoles" roles={asRoles(roles)} textStyle={styles.muted} />
            </Row>
          ))}
        </Stack>
      )}
      {!folded && project.has_tree !== false && (
        <>
          {!project.my_units?.length && roleSummary(project).length === 0 && <Note>{t('orgNoPlacement')}</Note>}
          <OrgTree project={project} opened={opened} onToggle={toggle} />
        </>
      )}
    </Card>
  );
}

const sheet = StyleSheet.create({
  header: { minHeight: controls.minTouchTarget, flexDirection: 'row', alignItems: 'center', gap: spacing.xs },
  summary: { flex: 1, gap: spacing.xxs },
});
