/** Two lists to look things up in while coding: the VA causes with their ICD codes, and their definitions. */
import { Fragment, type ReactNode, useState } from 'react';
import { ScrollView, StyleSheet, Text, View } from 'react-native';
import { SafeAreaView } from 'react-native-safe-area-context';
import { vaCauseList } from '../../coding/packs/vaCauseList';
import type { CaseApi } from '../../coding/workspaceApi';
import { heading } from '../../kit/accessibility';
import { errorText } from '../../kit/errorText';
import { ModalWindow } from '../../kit/ModalWindow';
import { Button, ErrorText, FieldHint, TextField } from '../../kit/phone/phoneControls';
import { useUiStyles } from '../../kit/phone/ui';
import { spacing } from '../../kit/theme/theme';
import { t } from '../../language/i18n';
import { useLoad } from '../../lib/useLoad';
import { keyboardDismissMode } from '../../platform/input';

export function SelectedIcdCodesModal({ onClose }: { onClose: () => void }) {
  const styles = useUiStyles();
  return (
    <FilteredWindow
      name="selected-icd-codes"
      title="Table A1. WHO target list of causes of death for VA with correspondence for ICD-11 and ICD-10 codes"
      filterLabel="Filter ICD codes"
      placeholder="Filter by VA cause, code or ICD code"
      rows={vaCauseList.rows}
      searched={({ va_code, title, icd10, icd11, footnote }) => [va_code, title, icd10, icd11, footnote]}
      onClose={onClose}
    >
      {(rows) => (
        <>
          <FieldHint>These code ranges were not compared with WHO's publication and may differ from it.</FieldHint>
          {rows.map(({ group, va_code, title, icd10, icd11, footnote, note }, at) => (
            <Fragment key={va_code}>
              {group !== '' && group !== rows[at - 1]?.group && (
                <Text {...heading(3)} style={[styles.fieldLabel, sheet.group]}>
                  {group}
                </Text>
              )}
              <Entry title={`${va_code} ${title}`}>
                <Text style={styles.text}>ICD-10: {icd10 || (footnote ? 'see the note below' : 'none listed')}</Text>
                <Text style={styles.text}>ICD-11: {icd11}</Text>
                {footnote ? <FieldHint>{footnote}</FieldHint> : null}
                {note ? <FieldHint>{note}</FieldHint> : null}
              </Entry>
            </Fragment>
          ))}
          <FieldHint>Source: WHO, Cause of death assignment by physicians from verbal autopsy data, Annex 1.</FieldHint>
        </>
      )}
    </FilteredWindow>
  );
}

export function VaDefinitionsModal({ api, onClose }: { api: Pick<CaseApi, 'listVaDefinitions'>; onClose: () => void }) {
  const styles = useUiStyles();
  const { data, error } = useLoad([], async () => (await api.listVaDefinitions?.()) ?? [], { errorText });
  return (
    <FilteredWindow
      name="va-definitions"
      title="VA Codes, Titles and Definitions"
      filterLabel="Filter VA definitions"
      placeholder="Filter by VA cause name, code or definition"
      rows={data}
      failure={error?.text}
      searched={({ va_code, title, definition_text }) => [va_code, title, definition_text]}
      onClose={onClose}
    >
      {(entries) => (
        <>
          {entries.map(({ va_code, title, definition_text }) => (
            <Entry key={va_code} title={`${va_code} ${title}`}>
              {definition_text ? <Text style={styles.text}>{definition_text}</Text> : null}
            </Entry>
          ))}
          <FieldHint>{t('tamselAddition')}</FieldHint>
        </>
      )}
    </FilteredWindow>
  );
}

interface FilteredWindowProps<Row> {
  /** Begins the test ids. */
  name: string;
  title: string;
  filterLabel: string;
  placeholder: string;
  /** Undefined until they have loaded. */
  rows: readonly Row[] | undefined;
  failure?: string | undefined;
  searched: (row: Row) => string[];
  onClose: () => void;
  children: (shown: Row[]) => ReactNode;
}

function FilteredWindow<Row>(props: FilteredWindowProps<Row>) {
  const { name, title, rows, failure, searched, onClose, children } = props;
  const styles = useUiStyles();
  const [filter, setFilter] = useState('');
  const wanted = filter.trim().toLowerCase().replace(/\s+/g, ' ');
  const shown = rows?.filter((row) => searched(row).join(' ').toLowerCase().includes(wanted)) ?? [];
  return (
    <ModalWindow label={title} animation="slide" onClose={onClose}>
      <SafeAreaView style={styles.safe}>
        <View testID={`${name}-header`} style={styles.body}>
          <Text {...heading(2)} style={styles.headline}>
            {title}
          </Text>
          <TextField
            accessibilityLabel={props.filterLabel}
            placeholder={props.placeholder}
            value={filter}
            onChangeText={setFilter}
            autoCorrect={false}
            autoCapitalize="none"
          />
          <View style={sheet.status}>
            <View style={styles.fill}>
              <ErrorText text={failure} />
              {!failure && <FieldHint>{rows ? `${shown.length} of ${rows.length}` : 'Loading…'}</FieldHint>}
            </View>
            <Button kind="secondary" label="Close" onPress={onClose} />
          </View>
        </View>
        <ScrollView
          testID={`${name}-list`}
          keyboardDismissMode={keyboardDismissMode}
          keyboardShouldPersistTaps="handled"
        >
          <View style={[styles.body, sheet.list]}>{children(shown)}</View>
        </ScrollView>
      </SafeAreaView>
    </ModalWindow>
  );
}

function Entry({ title, children }: { title: string; children: ReactNode }) {
  const styles = useUiStyles();
  return (
    <View style={[styles.card, sheet.entry]}>
      <Text style={styles.fieldLabel}>{title}</Text>
      {children}
    </View>
  );
}

const sheet = StyleSheet.create({
  status: { flexDirection: 'row', alignItems: 'center', gap: spacing.sm },
  list: { paddingTop: 0 },
  group: { marginTop: spacing.xs },
  entry: { gap: spacing.xxs, padding: spacing.sm },
});
