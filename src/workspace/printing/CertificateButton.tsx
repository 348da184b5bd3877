import { Text, View } from 'react-native';
import type { WorkspaceRecord } from '../../coding/contracts/workspace';
import type { CaseApi } from '../../coding/workspaceApi';
import { errorText } from '../../kit/errorText';
import { Button } from '../../kit/phone/phoneControls';
import { useUiStyles } from '../../kit/phone/ui';
import { spacing } from '../../kit/theme/theme';
import { useAction } from '../../kit/useAction';
import { t } from '../../language/i18n';
import { useLatest } from '../../lib/useLatest';
import { ApiError, isMissing, isSessionEnd } from '../../model/errors';
import { isOutOfReach } from '../../server/network';
import { certificateHtml } from './certificateHtml';
import { sharePdf } from './sharePdf';

function requestFailure(error: unknown): string {
  if (isMissing(error)) return t('certificateUnavailable');
  if (error instanceof ApiError || isSessionEnd(error)) return errorText(error);
  return t(isOutOfReach(error) ? 'certificateConnect' : 'certificateFailed');
}

/** Hands over the cause-of-death certificate of a coded case. */
export function CertificateButton({ workspace, api }: { workspace: WorkspaceRecord; api: CaseApi }) {
  const styles = useUiStyles();
  const { busy, message, attempt, report } = useAction();
  const shown = useLatest();
  const { va_sid, certificate_available } = workspace.case;
  if (!certificate_available || !api.getCertificate) return null;

  async function handOver() {
    const isShown = shown.watch();
    const record = await api.getCertificate?.(va_sid);
    // After a slow reply the phone may be locked, or in other hands.
    if (!record || !isShown()) return;
    await sharePdf(certificateHtml(record), `COD-form-${record.case_id ?? va_sid}`).catch(() =>
      report(t('certificateFailed')),
    );
  }

  return (
    <View style={{ gap: spacing.xs }}>
      <Button label={t('certificateButton')} loading={busy} onPress={() => void attempt(handOver, requestFailure)} />
      {message !== '' && (
        <Text accessibilityRole="alert" style={styles.muted}>
          {message}
        </Text>
      )}
    </View>
  );
}
