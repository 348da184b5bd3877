// The upload buffer and its uploader for one open draft, and what the interviewer is told about them.
import type { PlatformServices } from '@corvelle/quellform/browser';
import { useEffect, useRef, useState } from 'react';
import { dayText } from '../../language/dateText';
import { t } from '../../language/i18n';
import { useStableCallback } from '../../lib/useStableCallback';
import type { CsrfContext } from '../../model/errors';
import { trainingScopedPath } from '../../server/api';
import { isOffline } from '../../server/network';
import type { WhoRuntime } from '../whoRuntimeLoader';
import { createAttachmentPlatform } from './attachmentPlatform';
import { pageBacking } from './idbBacking';
import { type BufferEntry, createBuffer } from './uploadBuffer';
import { attachmentPath, clientUploadFetch, createUploader, type UploadEvent } from './uploader';

const SWEEP_INTERVAL_MS = 3_600_000;

interface AttachmentInputs {
  web: WhoRuntime | undefined;
  userId: string | undefined;
  /** Without it attachments are off. */
  draftId: string | undefined;
  draftsEndpoint: string | undefined;
  csrf: CsrfContext | undefined;
  /** The label of the question whose answer holds this attachment. */
  labelFor(id: string): string | undefined;
}

interface Shown {
  platform?: PlatformServices;
  unavailable: boolean;
  waiting: number;
  online: boolean;
  notices: string[];
  held: { id: string; text: string }[];
}

interface Running {
  send(): Promise<number>;
  deleteHeld(id: string): Promise<void>;
  discard(): Promise<void>;
}

const NOTHING: Shown = { unavailable: false, waiting: 0, online: true, notices: [], held: [] };
const ignore = () => {};

function labelOfDay({ type, createdAt }: Pick<BufferEntry, 'type' | 'createdAt'>): string {
  const other = type === 'application/pdf' ? 'webAttachmentKindPdf' : 'webAttachmentKindImage';
  const kind = t(type.startsWith('audio/') ? 'webAttachmentKindRecording' : other);
  return t('webAttachmentOfDay', { kind, day: dayText(new Date(createdAt)) });
}

function afterUpload(shown: Shown, { type, id, status }: UploadEvent, file: string): Shown {
  const held = shown.held.filter((entry) => entry.id !== id);
  if (type === 'held') {
    held.push({ id, text: t(status === 404 ? 'webAttachmentHeldMissing' : 'webAttachmentHeldClosed', { file }) });
  }
  const rejected = type === 'rejected' ? [t('webAttachmentRejected', { file })] : [];
  return { ...shown, held, notices: [...shown.notices, ...rejected] };
}

export type InterviewAttachments = ReturnType<typeof useInterviewAttachments>;

export function useInterviewAttachments(inputs: AttachmentInputs) {
  const { web, userId, draftId, draftsEndpoint, csrf } = inputs;
  const labelFor = useStableCallback(inputs.labelFor);
  const [shown, setShown] = useState(NOTHING);
  const running = useRef<Running>(undefined);

  useEffect(() => {
    setShown(NOTHING);
    if (!web || !userId || !draftId || !draftsEndpoint || !csrf) return;
    const backing = pageBacking();
    if (!backing) return setShown({ ...NOTHING, unavailable: true });

    const ended = new AbortController();
    const { signal } = ended;
    const show = (change: (before: Shown) => Shown) => {
      if (!signal.aborted) setShown(change);
    };
    const draftUrl = (id: string) => `${draftsEndpoint}/${encodeURIComponent(id)}`;
    const { training, ...unmarked } = csrf;
    const buffer = createBuffer({ userId, draftId, training, backing });
    const refresh = async () => {
      const waiting = (await buffer.entries()).length;
      show((before) => ({ ...before, waiting, online: !isOffline() }));
    };
    const uploader = createUploader({
      buffer,
      apiBase: draftUrl,
      csrf: () => csrf.token,
      // Files of other drafts are sent along, and each carries the mark of its own.
      fetchImpl: clientUploadFetch(unmarked),
      onEvent(event) {
        const file = labelFor(event.id) ?? labelOfDay({ type: event.fileType, createdAt: event.createdAt });
        show((before) => afterUpload(before, event, file));
        refresh().catch(ignore);
      },
    });
    /** Counts before too: a file that can't be sent raises no event, and must show as waiting. */
    const sendNow = async () => {
      await refresh().catch(ignore);
      await uploader.flush().catch(ignore);
      await refresh().catch(ignore);
    };
    const sweep = async () => {
      const { expired, expiring } = await buffer.sweep();
      const notice = (key: string, files: BufferEntry[]) =>
        files.length > 0 ? [t(key, { files: files.map(labelOfDay).join(', ') })] : [];
      const found = [...notice('webAttachmentsExpired', expired), ...notice('webAttachmentsExpiring', expiring)];
      show((before) => ({
        ...before,
        notices: [...before.notices, ...found.filter((text) => !before.notices.includes(text))],
      }));
      for (const { id } of expired) await buffer.remove(id);
      await refresh();
    };
    const remove = async (id: string) => {
      await buffer.remove(id);
      show((before) => ({ ...before, held: before.held.filter((entry) => entry.id !== id) }));
      await refresh().catch(ignore);
    };

    const discard = async () => {
      for (const entry of await buffer.entries()) if (entry.draftId === draftId) await remove(entry.id);
    };

    let sweeper: ReturnType<typeof setInterval> | undefined;
    const start = async () => {
      await buffer.wipeOthers();
      await sweep();
      if (signal.aborted) return;
      running.current = { send: () => sendNow().then(() => uploader.pending(draftId)), deleteHeld: remove, discard };
      const platform = createAttachmentPlatform({
        WhoVa: web,
        buffer: { ...buffer, remove },
        uploader: { flush: sendNow },
        attachmentUrl: (id) => trainingScopedPath(attachmentPath(draftUrl(draftId), id), csrf.training === true),
      });
      show((before) => ({ ...before, platform }));
      window.addEventListener('online', () => void sendNow(), { signal });
      window.addEventListener('offline', () => void refresh().catch(ignore), { signal });
      sweeper = setInterval(() => void sweep().catch(ignore), SWEEP_INTERVAL_MS);
      void sendNow();
    };
    start().catch(() => show((before) => ({ ...before, unavailable: true })));

    return () => {
      ended.abort();
      uploader.stop();
      clearInterval(sweeper);
      running.current = undefined;
    };
  }, [web, userId, draftId, draftsEndpoint, csrf, labelFor]);

  const { platform, unavailable, waiting, online, notices, held } = shown;
  const waitingText = t(online ? 'webAttachmentsWaiting' : 'webAttachmentsWaitingOffline', { count: waiting });
  return {
    platform,
    unavailable,
    status: waiting > 0 ? waitingText : '',
    notices,
    held,
    dismissNotices: () => setShown((before) => ({ ...before, notices: [] })),
    deleteHeld: async (id: string): Promise<void> => running.current?.deleteHeld(id).catch(ignore),
    /** After a refusal: deletes this draft's files that still wait. */
    discard: async (): Promise<void> => running.current?.discard().catch(ignore),
    /** Sends now, and gives the number of this draft's files that still wait. */
    send: async (): Promise<number> => running.current?.send() ?? 0,
  };
}
