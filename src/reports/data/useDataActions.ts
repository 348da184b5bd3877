/** What a user can do on the data-management page: open a case, decide on a change from ODK, rebuild the counts. */
import { useState } from 'react';
import { browserErrorText } from '../../kit/browserErrorText';
import { useAction } from '../../kit/useAction';
import { t } from '../../language/i18n';
import { useFailureRetry, useLoad } from '../../lib/useLoad';
import { useStableCallback } from '../../lib/useStableCallback';
import { ApiError } from '../../model/errors';
import type { WebWorkspaceTransport } from '../../server/browser/workspaceTransport';
import {
  acceptUpstreamChange,
  cancelRevisionRequest,
  type DmSubmissionRow,
  getUpstreamChangeDetails,
  refreshDmAnalytics,
  rejectUpstreamChange,
} from './dataRequests';
import type { RowAction } from './rowParts';

const DECISIONS = {
  accept: {
    send: acceptUpstreamChange,
    title: 'dataConfirmAcceptTitle',
    message: 'dataConfirmAcceptMessage',
    confirm: 'dataChangesAccept',
    done: 'dataDoneAccept',
  },
  keep: {
    send: rejectUpstreamChange,
    title: 'dataConfirmKeepTitle',
    message: 'dataConfirmKeepMessage',
    confirm: 'dataChangesKeep',
    done: 'dataDoneKeep',
  },
  cancel: {
    send: cancelRevisionRequest,
    title: 'dataConfirmCancelTitle',
    message: 'dataConfirmCancelMessage',
    confirm: 'dataActionCancel',
    done: 'dataDoneCancel',
  },
};

interface Pending {
  decision: keyof typeof DECISIONS;
  row: DmSubmissionRow;
}

interface Host {
  request: WebWorkspaceTransport;
  onView: (sid: string) => void;
  onReload: () => void;
}

export function useDataActions({ request, onView, onReload }: Host) {
  const [success, setSuccess] = useState('');
  const [error, setError] = useState('');
  const [changed, setChanged] = useState<DmSubmissionRow>();
  const [pending, setPending] = useState<Pending>();
  const deciding = useAction();
  const refreshing = useAction();
  // A message that asks for a new sign-in is out of date after one.
  useFailureRetry(!!error, () => setError(''));
  /** Perhaps decided already: by somebody else, or by a first request whose reply was lost. */
  function reloadIfRefused(failure: unknown): void {
    if (failure instanceof ApiError && failure.status < 500) onReload();
  }
  const details = useLoad(
    changed ? [changed.va_sid] : null,
    () =>
      getUpstreamChangeDetails(request, changed?.va_sid ?? '').catch((failure) => {
        reloadIfRefused(failure);
        throw failure;
      }),
    // Edited again in ODK meanwhile, it must not be decided on as it was.
    { dropInBackground: true, errorText: browserErrorText },
  );

  const onAction = useStableCallback((action: RowAction, row: DmSubmissionRow) => {
    setSuccess('');
    setError('');
    if (action === 'view') onView(row.va_sid);
    else if (action === 'changes') setChanged(row);
    else if (action === 'cancel') setPending({ decision: 'cancel', row });
    else window.open(`/data-management/submissions/${encodeURIComponent(row.va_sid)}/odk-edit`, '_blank', 'noopener');
  });

  const decide = ({ decision, row }: Pending) =>
    deciding.run(async () => {
      setError('');
      try {
        await DECISIONS[decision].send(request, row.va_sid);
        setSuccess(t(DECISIONS[decision].done));
        setChanged(undefined);
        onReload();
      } catch (failure) {
        deciding.report(browserErrorText(failure), setError);
        reloadIfRefused(failure);
      }
      setPending(undefined);
    });

  const refresh = useStableCallback(() =>
    refreshing.run(async () => {
      setError('');
      try {
        await refreshDmAnalytics(request);
        onReload();
      } catch (failure) {
        const tooSoon = failure instanceof ApiError && failure.status === 429;
        setError(tooSoon ? t('dataRefreshLimited') : browserErrorText(failure));
      }
    }),
  );

  const changesDialog = changed &&
    !pending && {
      formId: changed.va_uniqueid_masked ?? '',
      details: details.data,
      loading: details.loading,
      error: details.error?.text || error,
      onAccept: () => setPending({ decision: 'accept', row: changed }),
      onKeep: () => setPending({ decision: 'keep', row: changed }),
      onClose: () => setChanged(undefined),
    };
  const confirmation = pending && {
    title: t(DECISIONS[pending.decision].title),
    message: t(DECISIONS[pending.decision].message, { id: pending.row.va_uniqueid_masked ?? '' }),
    confirmLabel: t(DECISIONS[pending.decision].confirm),
    destructive: pending.decision === 'cancel',
    busy: deciding.busy,
    onConfirm: () => void decide(pending),
    onCancel: () => setPending(undefined),
  };
  return { success, error, onAction, refresh, refreshing: refreshing.busy, changesDialog, confirmation };
}
