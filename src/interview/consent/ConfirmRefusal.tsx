import { ConfirmDialog, type ConfirmDialogProps } from '../../kit/ConfirmDialog';
import { t } from '../../language/i18n';

/** A refusal removes every answer that the interview holds, so a slip must not be enough. */
export const ConfirmRefusal = (outcome: Pick<ConfirmDialogProps, 'onConfirm' | 'onCancel'>) => (
  <ConfirmDialog
    {...outcome}
    title={t('whoNoConfirmTitle')}
    message={t('whoNoConfirmMessage')}
    confirmLabel={t('whoNoConfirmAction')}
    destructive
  />
);
