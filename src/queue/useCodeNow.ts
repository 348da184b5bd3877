import { useEffect, useRef, useState } from 'react';
import type { WorkspaceApi } from '../coding/workspaceApi';
import { errorText } from '../kit/errorText';
import { t } from '../language/i18n';
import { type IsCurrent, useLatest } from '../lib/useLatest';
import { useStableCallback } from '../lib/useStableCallback';
import { ApiError } from '../model/errors';
import { ErrorCode } from '../server/errorCodes';
import { isOutOfReach } from '../server/network';
import { forgetEntries } from '../store/drafts/caseEntries';
import { shortCaseNumber } from './caseTexts';
import { useReleaseQuestion } from './useReleaseQuestion';

const RETRY_MS = 2000;
const RETRIES = 2;

export interface CodeNowProps {
  api: WorkspaceApi;
  vaSid: string;
  disabled?: boolean | undefined;
  onOpen: (vaSid: string) => void;
  /** The server answered 403, and not for its maintenance. */
  onAccessLost: () => void;
}

interface Claim {
  phase: 'idle' | 'loading' | 'waiting' | 'releaseOffered' | 'heldByAnother';
  message: string;
}
const IDLE: Claim = { phase: 'idle', message: '' };

const codeOf = (error: unknown) => (error instanceof ApiError ? error.code : undefined);

function refusedClaim(error: unknown): Claim | undefined {
  switch (codeOf(error)) {
    case ErrorCode.NOT_READY:
      return { phase: 'idle', message: t('codeNowStillPreparing') };
    case ErrorCode.HELD_BY_ANOTHER:
      return { phase: 'heldByAnother', message: t('codeNowHeldByAnother') };
    case ErrorCode.ALLOCATION_EXISTS:
      return { phase: 'releaseOffered', message: t('codeNowReleaseFirst') };
    default:
      return undefined;
  }
}

export function useCodeNow({ api, vaSid, disabled = false, ...host }: CodeNowProps) {
  const onOpen = useStableCallback(host.onOpen);
  const onAccessLost = useStableCallback(host.onAccessLost);
  const [claim, setClaim] = useState(IDLE);
  const latest = useLatest();
  const isBusy = useRef(false);
  const { ask, dialog } = useReleaseQuestion();

  const settle = (next: Claim) => {
    isBusy.current = false;
    setClaim(next);
  };
  const cancel = useStableCallback(() => {
    latest.cancel();
    settle(IDLE);
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: another case or API starts from scratch
  useEffect(cancel, [api, vaSid]);

  const heldCase = () => api.getCodingAllocation().catch(() => null);

  async function allocate(isCurrent: IsCurrent, retries = RETRIES): Promise<void> {
    try {
      const { va_sid } = await api.codeOwnSubmission(vaSid);
      if (va_sid !== vaSid) throw new Error('allocation_case_mismatch');
    } catch (error) {
      // The reply to an earlier claim may have been lost: then it is this very case that the server means.
      if (codeOf(error) === ErrorCode.ALLOCATION_EXISTS && (await heldCase())?.va_sid === vaSid) return;
      if (!isCurrent() || codeOf(error) !== ErrorCode.NOT_READY || retries === 0) throw error;
      const message = t('codeNowPreparing');
      setClaim({ phase: 'waiting', message });
      await new Promise((resolve) => setTimeout(resolve, RETRY_MS));
      if (!isCurrent()) return;
      setClaim({ phase: 'loading', message });
      await allocate(isCurrent, retries - 1);
    }
  }

  async function run(releasesFirst: boolean): Promise<void> {
    if (isBusy.current) return;
    isBusy.current = true;
    const isCurrent = latest.start();
    setClaim({ phase: 'loading', message: '' });
    try {
      if (releasesFirst) forgetEntries({ vaSid: (await api.releaseCoding()).va_sid });
      if (isCurrent()) await allocate(isCurrent);
    } catch (error) {
      if (!isCurrent()) return;
      const refused = refusedClaim(error);
      settle(refused ?? { phase: 'idle', message: errorText(error) });
      if (!refused && error instanceof ApiError && error.status === 403 && !isOutOfReach(error)) onAccessLost();
      return;
    }
    if (!isCurrent()) return;
    settle(IDLE);
    onOpen(vaSid);
  }

  async function confirmRelease(): Promise<void> {
    // Starting a generation lets the second of two quick presses win, so that one question is asked.
    const isCurrent = latest.start();
    const held = await heldCase();
    if (!isCurrent()) return;
    const number = shortCaseNumber(held?.va_uniqueid_masked);
    ask({
      title: t('codeNowReleaseTitle'),
      message: number ? t('codeNowReleaseConfirm', { number }) : t('codeNowReleaseConfirmNoNumber'),
      confirmLabel: t('codeNowReleaseConfirmAction'),
      onRelease: () => void (isCurrent() && run(true)),
    });
  }

  return {
    ...claim,
    dialog,
    cancel,
    start: () => void (!disabled && run(false)),
    confirmRelease: () => void (!isBusy.current && confirmRelease()),
  };
}
