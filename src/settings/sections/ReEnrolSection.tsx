/*
 * Offers one destructive row that enrols the device anew. A press runs the confirmation, which is
 * handed `reEnrol` as the step to take; both use the same action, so they share its busy flag and
 * message.
 */
import { ErrorNotice, ListRow } from '../../kit/phone/phoneLists';
import { t } from '../../language/i18n';
import { confirmReEnrol, reEnrolDevice } from '../reEnrolConfirm';
import { RowsCard } from '../rows';
import { genericFailure, type SectionProps, useSectionAction } from '../useSettings';

const failureText = (error: unknown): string =>
  error instanceof Error && error.message === 'unsent_work' ? t('reEnrolBlocked') : genericFailure();

export function ReEnrolSection({ settings }: SectionProps) {
  const { app, goHome } = settings;
  const action = useSectionAction(settings);
  const reEnrol = () =>
    void action.attempt(async () => {
      // A rejection here skips the reload and the navigation, so the user stays on this screen and
      // sees `failureText`.
      await reEnrolDevice(app.accounts, app.lockNow);
      await app.reload();
      // Runs after the reload; the slot decides the destination.
      goHome(app.slot === 'demo' ? '/demo' : '/enrol');
    }, failureText);
  const requestReEnrol = () => void action.attempt(() => confirmReEnrol(app.accounts, reEnrol), genericFailure);

  return (
    <>
      <ErrorNotice text={action.message} />
      <RowsCard>
        <ListRow
          label={t('reEnrol')}
          tone="destructive"
          chevron={false}
          disabled={action.busy}
          onPress={requestReEnrol}
        />
      </RowsCard>
    </>
  );
}
