import type { ReactNode } from 'react';
import type { WorkspaceTransport } from '../coding/workspaceApi';
import type { EditableInterview, SupervisionCase } from './supervisionApi';

/** What differs between the phone and the browser. Build it once per user: a new `request` reloads everything. */
export interface SupervisionHost {
  request: WorkspaceTransport;
  errorText: (error: unknown) => string;
  openDeathEdit: (deathId: string) => void;
  openInterviewEdit?: (interview: EditableInterview) => void;
  /** Whether a withdrawal of consent can be recorded here. */
  consentWithdrawal: boolean;
  identifierAction?: (row: SupervisionCase, onChanged: () => void) => ReactNode;
}

export interface CaseProps {
  host: SupervisionHost;
  row: SupervisionCase;
  /** Closes the case and reloads the list. The message is that of an action that succeeded, or empty. */
  onDone: (message: string) => void;
}
