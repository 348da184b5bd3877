/** Stands in for a screen that could not be rendered: the rest of the app stays, and what was saved is not touched. */
import { useRouter } from 'expo-router';
import { Component, type ReactNode } from 'react';
import { goHome } from '../app-state/goHome';
import { StateView } from '../kit/phone/stateViews';
import { t } from '../language/i18n';
import { describeError, recordError, recordPerformanceCrash } from '../server/errorLog';

interface BoundaryProps {
  children: ReactNode;
  /** What to show instead; `again` renders the screen anew. */
  instead: (again: () => void) => ReactNode;
}

class Boundary extends Component<BoundaryProps, { failed: boolean }> {
  override state = { failed: false };

  static getDerivedStateFromError() {
    return { failed: true };
  }

  override componentDidCatch(error: unknown): void {
    recordError(describeError(error));
    recordPerformanceCrash();
  }

  override render(): ReactNode {
    return this.state.failed ? this.props.instead(() => this.setState({ failed: false })) : this.props.children;
  }
}

export function ScreenFailure({ children }: { children: ReactNode }) {
  const router = useRouter();
  return (
    <Boundary
      instead={(again) => (
        <StateView
          kind="error"
          title={t('errGeneric')}
          actionLabel={t('retry')}
          onAction={again}
          links={[{ label: t('home'), onPress: () => goHome(router) }]}
        />
      )}
    >
      {children}
    </Boundary>
  );
}
