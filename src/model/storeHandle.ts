export type SqlValue = string | number | null | Uint8Array;

export interface RunResult {
  changes: number;
  lastInsertRowId: number;
}

/**
 * One open account store. Everything keyed by a store hangs on this object's identity, so nobody wraps it.
 * Inside a transaction the work gets a handle of its own, which stands for the same store.
 */
export interface StoreHandle {
  execAsync(sql: string): Promise<void>;
  runAsync(sql: string, params?: readonly SqlValue[]): Promise<RunResult>;
  getAllAsync<T = Record<string, SqlValue>>(sql: string, params?: readonly SqlValue[]): Promise<T[]>;
  getFirstAsync<T = Record<string, SqlValue>>(sql: string, params?: readonly SqlValue[]): Promise<T | null>;
  closeAsync(): Promise<void>;
}
