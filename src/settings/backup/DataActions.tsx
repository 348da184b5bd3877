/** Export, backup and restore: rows for a grouped card, with the form of the chosen one below them. */
import { useEffect, useRef } from 'react';
import { type HostInstance, Text, View } from 'react-native';
import { ConfirmDialog } from '../../kit/ConfirmDialog';
import { Button, PasswordInput } from '../../kit/phone/phoneControls';
import { ListRow, Notice, SeparatedRows } from '../../kit/phone/phoneLists';
import { useUiStyles } from '../../kit/phone/ui';
import { useScrollIntoView } from '../../kit/scrollIntoView';
import { t } from '../../language/i18n';
import { RowSwitch, rowStyles } from '../rows';
import type { RestoreAnswers } from './restore';
import { type DataActionsProps, useDataActions } from './useDataActions';

function PassphraseField({ label, value, onChange }: { label: string; value: string; onChange(text: string): void }) {
  return (
    <View style={rowStyles.field}>
      <Text style={useUiStyles().fieldLabel}>{label}</Text>
      <PasswordInput onCard accessibilityLabel={label} value={value} onChangeText={onChange} />
    </View>
  );
}

interface RestoreQuestionProps {
  about: keyof RestoreAnswers;
  count: number;
  onAnswer(isReplacing: boolean): void;
}

function RestoreQuestion({ about, count, onAnswer }: RestoreQuestionProps) {
  const isFileNewer = about === 'newer_in_file';
  const message = t(isFileNewer ? 'dataRestoreOlder' : 'dataRestoreNewer', { count });
  return (
    <ConfirmDialog
      title={t(isFileNewer ? 'dataRestoreOlderTitle' : 'dataRestoreNewerTitle')}
      message={`${message} ${t('dataRestoreOthers')}`}
      confirmLabel={t(isFileNewer ? 'dataRestoreTake' : 'dataRestoreReplace')}
      cancelLabel={t('dataRestoreKeep')}
      destructive={!isFileNewer}
      onConfirm={() => onAnswer(true)}
      onCancel={() => onAnswer(false)}
    />
  );
}

export function DataActions({ exportAllowed = true, ...props }: DataActionsProps) {
  const styles = useUiStyles();
  const actions = useDataActions(props);
  const { open, busy, outcome, show, question } = actions;
  const outcomeView = useRef<HostInstance>(null);
  const scrollIntoView = useScrollIntoView();
  useEffect(() => {
    if (outcome) scrollIntoView(outcomeView.current);
  }, [outcome, scrollIntoView]);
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
      {(open || outcome) && (
        <View style={rowStyles.form} testID="data-action">
          {/* Above the fields, which a failure asks for again. */}
          {outcome && (
            <View ref={outcomeView} accessibilityRole="alert">
              <Notice tone={outcome.failed ? 'error' : 'info'}>{outcome.text}</Notice>
            </View>
          )}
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
          {open && <Button kind="secondary" label={t('dataClose')} onPress={() => show(undefined)} />}
        </View>
      )}
      {question && <RestoreQuestion {...question} onAnswer={actions.answer} />}
    </>
  );
}
