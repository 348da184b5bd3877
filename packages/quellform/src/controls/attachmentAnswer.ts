/** What an answer says about its attachment, and the address at which the device shows or plays it. */
import { useEffect, useEffectEvent, useState } from 'react';
import { ATTACHMENT_URI_PREFIX } from '../engine/attachments';
import type { AnswerValue } from '../engine/types';
import type { AttachmentRecord, PlatformServices } from '../platformServices';

/** Whether the address names stored bytes, which only the host can find. */
const isStored = (uri: string) => uri.startsWith(ATTACHMENT_URI_PREFIX);

/** The record by which a host finds, checks or removes the attachment of an answer. */
export const attachmentRecord = (value: AnswerValue): AttachmentRecord | undefined => {
  if (typeof value === 'string') {
    return isStored(value) && value !== ATTACHMENT_URI_PREFIX
      ? { uri: value, id: value.slice(ATTACHMENT_URI_PREFIX.length) }
      : undefined;
  }
  if (typeof value !== 'object' || value === null || Array.isArray(value)) return undefined;
  return typeof value.uri === 'string' && value.uri !== '' ? (value as AttachmentRecord) : undefined;
};

interface AttachmentDetails {
  uri?: string | undefined;
  name?: string | undefined;
  mimeType?: string | undefined;
}

const textOf = (value: unknown) => (typeof value === 'string' ? value : undefined);

/** The parts of an answer that are shown. It holds an attachment when there is a `uri`. */
export const attachmentDetails = (value: AnswerValue): AttachmentDetails => {
  if (typeof value === 'string') return { uri: value, name: value.slice(value.lastIndexOf('/') + 1) };
  if (typeof value !== 'object' || value === null || Array.isArray(value)) return {};
  return {
    uri: textOf(value.uri),
    name: textOf(value.originalName) ?? textOf(value.name),
    mimeType: textOf(value.mimeType),
  };
};

/** Starts something whose failure changes nothing for the user. */
export const inBackground = (action: () => unknown): void => {
  const run = async () => {
    try {
      await action();
    } catch {
      // Nothing depends on it.
    }
  };
  void run();
};

/** Whether the server already holds the attachment of an answer, so that it can be missing here. */
export const isOnServer = (value: AnswerValue, { isAttachmentOnServer }: PlatformServices): boolean => {
  const attachment = attachmentRecord(value);
  return attachment !== undefined && (isAttachmentOnServer?.(attachment) ?? false);
};

interface AttachmentAddress {
  /** Where the device can show or play the attachment. */
  address?: string | undefined;
  loading?: boolean;
  failed?: boolean;
}

/**
 * Keeps the address of an attachment while the control shows it, and gives it back afterwards. `strict` counts an
 * attachment that has no address as a failure.
 */
export function useAttachmentUri(value: AnswerValue, services: PlatformServices, strict = false): AttachmentAddress {
  const { uri = '' } = attachmentDetails(value);
  const { resolveAttachmentUri: resolve, releaseAttachmentUri: release } = services;
  const findable = isStored(uri) && resolve !== undefined && attachmentRecord(value) !== undefined;
  const [found, setFound] = useState<AttachmentAddress & { uri: string }>();
  const record = useEffectEvent(() => attachmentRecord(value));

  useEffect(() => {
    const attachment = findable && uri && record();
    if (!attachment || !resolve) return;
    let wanted = true;
    let held: string | undefined;
    const free = (address: string | null | undefined) => {
      if (address && release) inBackground(() => release(address));
    };
    const find = async () => {
      let address: string | null | undefined;
      let failed = false;
      try {
        address = await resolve(attachment);
        failed = strict && (!address || isStored(address));
      } catch {
        failed = true;
      }
      if (wanted && !failed) held = address ?? undefined;
      else free(address);
      if (wanted) setFound({ uri, address: held, failed });
    };
    void find();
    return () => {
      wanted = false;
      free(held);
      setFound(undefined);
    };
  }, [uri, findable, strict, resolve, release]);

  if (!isStored(uri)) return { address: uri || undefined };
  if (!findable) return { failed: strict };
  return found?.uri === uri ? found : { loading: true };
}
