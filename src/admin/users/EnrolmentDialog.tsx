/*
 * Gets an enrolment code for one account and one project, either to show on the screen or to send
 * by email. The dialog moves from the choice of a project to one of two end states, and the
 * request buttons are drawn only before that. Both requests share one action, so they also share
 * the busy flag and the error line at the bottom.
 */
import { useState } from 'react';
import { ErrorLine, Note } from '../../browser/shell/pageParts';
import { ChipGroup } from '../../cases/filters/filterFields';
import { browserErrorText } from '../../kit/browserErrorText';
import { Button } from '../../kit/phone/phoneControls';
import { useAction } from '../../kit/useAction';
import { formatWhen } from '../../language/dateText';
import { t } from '../../language/i18n';
import { Group, Notice } from '../adminParts';
import { DialogFrame, QrPicture } from './DialogFrame';
import type { UserPanelProps } from './userPanels';
import { type EnrolmentCodeIssue, enrolmentProjects } from './userRecords';
import { emailEnrolmentCode, issueEnrolmentCode } from './userRequests';
import { filterChipLabel, projectChoice } from './userTexts';

/** Issues one code per opening. */
export function EnrolmentDialog({ request, user, onClose }: UserPanelProps & { onClose: () => void }) {
  const projects = enrolmentProjects(user);
  // Starts with the first project. Without any project it is an empty string, which disables both
  // buttons; the chips appear only from two projects on.
  const [project, setProject] = useState(projects[0]?.project_id ?? '');
  // Undefined means nothing was issued yet, `'emailed'` that there is no code to draw, and an
  // object is the code itself. The string is truthy too, so the drawing code has to test for it
  // first.
  const [issued, setIssued] = useState<EnrolmentCodeIssue | 'emailed'>();
  const { busy, message, attempt } = useAction();

  // If the request fails, `issued` stays undefined, so the buttons remain for another try.
  const show = () =>
    attempt(async () => setIssued(await issueEnrolmentCode(request, user.user_id, project)), browserErrorText);
  const email = () =>
    attempt(async () => {
      // Awaited first, so that the notice of a sent email cannot appear after a failed request.
      await emailEnrolmentCode(request, user.user_id, project);
      setIssued('emailed');
    }, browserErrorText);

  // A press outside does not close this dialog, so it cannot discard a code that is held only in
  // this component's state.
  return (
    <DialogFrame
      title={t('usersCodeTitle', { name: user.name })}
      maxWidth={420}
      closesOnBackdrop={false}
      onClose={onClose}
    >
      {issued === 'emailed' ? (
        <Notice>{t('usersCodeEmailed')}</Notice>
      ) : issued ? (
        <>
          <QrPicture issue={issued} label={t('usersCodeQr')} />
          <Note>{t('usersCodeOnce', { when: formatWhen(issued.expires_at), uses: issued.max_uses })}</Note>
        </>
      ) : (
        <>
          {projects.length > 1 && (
            <Group label={t('usersCodeProject')}>
              <ChipGroup
                options={projects.map(projectChoice)}
                value={project}
                // Not while a code is on its way, which is for the project that was chosen then.
                onChange={(key) => busy || setProject(key)}
                a11yLabel={filterChipLabel}
              />
            </Group>
          )}
          <Button label={t('usersShowCode')} disabled={!project} loading={busy} onPress={show} />
          {user.email ? (
            <Button kind="secondary" label={t('usersEmailCode')} disabled={busy || !project} onPress={email} />
          ) : null}
        </>
      )}
      <ErrorLine>{message}</ErrorLine>
    </DialogFrame>
  );
}
