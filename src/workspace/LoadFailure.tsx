/** What an open case could not load, with the way to try again. */
import { createContext, type ReactNode, useContext } from 'react';
import { Button, ErrorText } from '../kit/phone/phoneControls';
import { Row } from '../kit/phone/ui';
import { t } from '../language/i18n';

interface CaseLoading {
  failed: boolean;
  loading: boolean;
  retry: () => void;
}

/** The loading of the case's record, for the editors that wait for its next step. */
export const CaseLoadingContext = createContext<CaseLoading | undefined>(undefined);

interface LoadFailureProps {
  text: string;
  loading?: boolean;
  onRetry: () => void;
}

export const LoadFailure = ({ text, loading, onRetry }: LoadFailureProps) => (
  <>
    <ErrorText text={text} />
    <Row>
      <Button kind="secondary" label={t('retry')} loading={loading} onPress={onRetry} />
    </Row>
  </>
);

/** Nothing may be entered between a saved Step 1 and the next step, whose arrival would wipe it. */
export function useAwaitsNextStep(saved: boolean): boolean {
  const { failed, loading } = useContext(CaseLoadingContext) ?? {};
  return saved && (failed === true || loading === true);
}

/** Stands beside the button that saved Step 1: the failure itself is told at the top of a long page. */
export function NextStepFailure({ children }: { children?: ReactNode }) {
  const { failed, loading, retry } = useContext(CaseLoadingContext) ?? {};
  if (!retry || !(failed || loading)) return children;
  return <LoadFailure text={t('codingNextStepFailed')} loading={loading === true} onRetry={retry} />;
}
