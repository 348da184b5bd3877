/** Export, backup and restore: rows for a grouped card, with the form of the chosen one below them. */
import { Text, View } from 'react-native';
import { ConfirmDialog } from '../../kit/ConfirmDialog';
import { Button, PasswordInput } from '../../kit/phone/phoneControls';
import { ListRow, SeparatedRows } from '../../kit/phone/phoneLists';
import { useUiStyles } from '../../kit/phone/ui';
import { t } from '../../language/i18n';
import { RowSwitch, rowStyles } from '../rows';
import { type DataActionsProps, useDataActions } from './useDataActions';

function PassphraseField({ label, value, onChange }: { label: string; value: string; onChange(text: string): void }) {
  return (
    <View style={rowStyles.field}>
      <Text style={useUiStyles().fieldLabel}>{label}</Text>
      <PasswordInput onCard accessibilityLabel={label} value={value} onChangeText={onChange} />
    </View>
  );
}

export function DataActions({ exportAllowed = true, ...props }: DataActionsProps) {
  const styles = useUiStyles();
  const actions = useDataActions(props);
  const { open, busy, message, show, replacePrompt } = actions;
  const passphraseField = (
    <PassphraseField label={t('dataPassphrase')} value={actions.passphrase} onChange={actions.setPassphrase} />
  );

  return (
    <>
      <SeparatedRows>
        {exportAllowed && (
          <ListRow label={t('dataExport')} emphasis={open === 'export'} onPress={() => show('export')} />
        )}
        <ListRow label={t('dataBackup')} emphasis={open === 'backup'} onPress={() => show('backup')} />
        <ListRow label={t('dataRestore')} emphasis={open === 'restore'} onPress={() => show('restore')} />
      </SeparatedRows>
      {(open !== undefined || message !== '') && (
        <View style={rowStyles.form} testID="data-action">
          {open && <Text style={styles.muted}>{t('dataWarning')}</Text>}
          {open === 'export' && (
            <>
              <View style={rowStyles.beside}>
                <Text style={[styles.text, rowStyles.grow]}>{t('dataExportOmit')}</Text>
                <RowSwitch
                  label={t('dataExportOmit')}
                  value={actions.omitIdentifiers}
                  onChange={actions.setOmitIdentifiers}
                />
              </View>
              <Button label={t('dataExportCsv')} loading={busy} onPress={() => actions.exportAs('csv')} />
              <Button label={t('dataExportJson')} loading={busy} onPress={() => actions.exportAs('json')} />
            </>
          )}
          {open === 'backup' && (
            <>
              {passphraseField}
              <PassphraseField
                label={t('dataPassphraseConfirm')}
                value={actions.confirmation}
                onChange={actions.setConfirmation}
              />
              <Button label={t('dataBackup')} loading={busy} onPress={actions.backUp} />
            </>
          )}
          {open === 'restore' && (
            <>
              {passphraseField}
              <Button label={t('dataRestorePick')} loading={busy} onPress={actions.pickAndRestore} />
            </>
          )}
          {message !== '' && (
            <Text accessibilityRole="alert" style={styles.text}>
              {message}
            </Text>
          )}
          {open && <Button kind="secondary" label={t('dataClose')} onPress={() => show(undefined)} />}
        </View>
      )}
      {replacePrompt && (
        <ConfirmDialog
          title={t('dataRestoreNewerTitle')}
          message={t('dataRestoreNewer', { count: replacePrompt.count })}
          confirmLabel={t('dataRestoreReplace')}
          destructive
          confirmDisabled={busy}
          onConfirm={actions.replace}
          onCancel={actions.keepNewer}
        />
      )}
    </>
  );
}
