import type { SqlValue } from '../../model/storeHandle';

export type DatabaseRequest =
  | { op: 'open'; name: string }
  | { op: 'exists'; name: string }
  | { op: 'delete'; name: string }
  | { op: 'exec'; handle: number; sql: string }
  | { op: 'run' | 'all' | 'first'; handle: number; sql: string; params: readonly SqlValue[] }
  | { op: 'lend'; name: string; bytes: Uint8Array | undefined }
  | { op: 'bytes'; name: string }
  | { op: 'close'; handle: number };

export interface DatabaseReply {
  id: number;
  value?: unknown;
  error?: string;
}
