import { createContext, useContext, useEffect } from 'react';

/** Takes each field's current error under its label; the empty message withdraws it. */
export const EntryErrorContext = createContext<(inputLabel: string, message: string) => void>(() => {});

/** Keeps the certificate from being processed and saved for as long as the field shows what can't be stored. */
export function useEntryError(inputLabel: string, error: string): void {
  const report = useContext(EntryErrorContext);
  useEffect(() => {
    if (!error) return;
    report(inputLabel, `${inputLabel}: ${error}`);
    return () => report(inputLabel, '');
  }, [report, inputLabel, error]);
}
