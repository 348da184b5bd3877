import type { StyleProp, ViewStyle } from 'react-native';
import { IdentifierPanel } from '../../cases/identifiers/IdentifierPanel';
import type { IdentifiedCase } from '../../cases/identifiers/useIdentifierPanel';
import type { CsrfContext } from '../../model/errors';
import { useAppState } from '../session/appState';

interface AddIdentifierActionProps {
  row: IdentifiedCase;
  /** The session's when absent. */
  csrf?: CsrfContext | undefined;
  onChanged: () => void;
  /** Fits the button to those beside it. */
  buttonStyle?: StyleProp<ViewStyle>;
}

export function AddIdentifierAction({ row, csrf, onChanged, buttonStyle }: AddIdentifierActionProps) {
  const { bootstrap } = useAppState();
  if (!bootstrap || row.can_edit_identifiers !== true) return null;
  return (
    <IdentifierPanel
      key={row.death_id}
      {...{ row, onChanged, buttonStyle }}
      casesUrl={bootstrap.links.intakeCases}
      csrf={csrf ?? bootstrap.csrf}
    />
  );
}
