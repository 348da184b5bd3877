import { useRef } from 'react';
import type { PickerItem } from '../../coding/icd11/guidanceReplies';
import { useStableCallback } from '../../lib/useStableCallback';
import type { GuidanceKind, PickerMessage, PickerReply, RequestKind } from './pickerBridge';
import { PickerError } from './pickerErrors';

export type SendMessage = (message: PickerMessage, reply: (reply: PickerReply) => void) => void;

/** The workspace API has validated the first three; guidance replies arrive raw. */
interface Replies extends Record<GuidanceKind, unknown> {
  terms: { items: PickerItem[]; truncated: boolean };
  codeinfo: { item: PickerItem };
  'selection-check': { item: PickerItem };
}

/** A request whose answer went stale never settles, so nothing may wait for one without another way out. */
export type Post = <Kind extends RequestKind>(kind: Kind, body: object) => Promise<Replies[Kind]>;

/** One request function for the picker's whole life; it sends through the latest `onMessage`. */
export function usePost(onMessage: SendMessage): Post {
  const lastId = useRef(0);
  return useStableCallback(
    (path: RequestKind, body: object) =>
      new Promise<never>((resolve, reject) => {
        lastId.current += 1;
        onMessage({ t: 'req', id: lastId.current, path, body }, (reply) =>
          reply.ok
            ? resolve(reply.data as never)
            : reject(new PickerError(reply.error.message, reply.error.code, reply.error.status)),
        );
      }),
  );
}
