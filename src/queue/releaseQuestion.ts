import type { ReactNode } from 'react';

export interface ReleaseQuestion {
  title: string;
  message: string;
  confirmLabel: string;
  onRelease: () => void;
}

export interface ReleaseAsker {
  ask(question: ReleaseQuestion): void;
  /** To be rendered: a browser has no system alert. */
  dialog: ReactNode;
}
