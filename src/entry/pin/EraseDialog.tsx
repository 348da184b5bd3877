import { useState } from 'react';
import { ConfirmDialog } from '../../kit/ConfirmDialog';
import { t } from '../../language/i18n';
import { TypedWord } from './TypedWord';
import { isWord } from './unlockRules';

interface EraseDialogProps {
  busy: boolean;
  onErase: () => void;
  onCancel: () => void;
}

/** A forgotten PIN that no server can help with: the only way on is to lose what it protects. */
export function EraseDialog({ busy, onErase, onCancel }: EraseDialogProps) {
  const [typed, setTyped] = useState('');
  const word = t('pinEraseWord');
  return (
    <ConfirmDialog
      destructive
      title={t('pinEraseTitle')}
      message={t('pinEraseBody')}
      confirmLabel={t('pinEraseConfirm')}
      confirmDisabled={busy || !isWord(typed, word)}
      onConfirm={onErase}
      onCancel={onCancel}
    >
      <TypedWord word={word} value={typed} onChange={setTyped} />
    </ConfirmDialog>
  );
}
