/** What was edited in ODK after a case was coded. It only shows and reports; the screen confirms and sends. */
import { useEffect } from 'react';
import { ScrollView, StyleSheet, View } from 'react-native';
import { Card, ErrorLine, Headline, Note, Paragraph } from '../../browser/shell/pageParts';
import { Table, TableRow } from '../../kit/desk/Table';
import { ModalWindow } from '../../kit/ModalWindow';
import { Button } from '../../kit/phone/phoneControls';
import { spacing, useTheme } from '../../kit/theme/theme';
import { t } from '../../language/i18n';
import { joined } from '../../lib/joined';
import { Caption } from '../parts';
import { Subheading } from './dataParts';
import type { UpstreamChangeDetails, UpstreamFieldChange } from './dataRequests';

interface UpstreamChangesDialogProps {
  formId: string;
  details: UpstreamChangeDetails | undefined;
  loading: boolean;
  error: string;
  onAccept: () => void;
  onKeep: () => void;
  onClose: () => void;
}

export function UpstreamChangesDialog({
  formId,
  details,
  loading,
  error,
  onAccept,
  onKeep,
  onClose,
}: UpstreamChangesDialogProps) {
  const { ui } = useTheme();
  // The modal window itself hears Escape only once it has faded in.
  useEffect(() => {
    const onKey = ({ key }: KeyboardEvent) => key === 'Escape' && onClose();
    document.addEventListener('keyup', onKey);
    return () => document.removeEventListener('keyup', onKey);
  }, [onClose]);

  return (
    <ModalWindow label={t('dataChangesTitle')} onClose={onClose}>
      <View style={[sheet.backdrop, { backgroundColor: ui.scrim }]}>
        <Card style={sheet.box}>
          <View>
            <Headline>{t('dataChangesTitle')}</Headline>
            {formId ? <Caption>{t('dataChangesForm', { id: formId })}</Caption> : null}
          </View>
          <ScrollView style={sheet.scroll} contentContainerStyle={sheet.content}>
            {loading && <Note>{t('loading')}</Note>}
            <ErrorLine>{error}</ErrorLine>
            {details && (
              <>
                {!details.changed_fields?.length && <Paragraph>{t('dataChangesNoData')}</Paragraph>}
                <FieldTable title={t('dataChangesData')} fields={details.changed_fields} />
                <FieldTable
                  title={t('dataChangesMetadata')}
                  note={t('dataChangesMetadataNote')}
                  fields={details.non_substantive_changed_fields}
                />
                <FieldTable
                  title={t('dataChangesFormatting')}
                  note={t('dataChangesFormattingNote')}
                  fields={details.formatting_only_changed_fields}
                />
              </>
            )}
          </ScrollView>
          {details && (
            <View style={sheet.lines}>
              <Caption>{t('dataChangesAcceptNote')}</Caption>
              <Caption>{t('dataChangesKeepNote')}</Caption>
            </View>
          )}
          <View style={sheet.buttons}>
            <Button kind="secondary" label={t('dataClose')} onPress={onClose} />
            {details && <Button variant="outline" label={t('dataChangesKeep')} onPress={onKeep} />}
            {details && <Button label={t('dataChangesAccept')} onPress={onAccept} />}
          </View>
        </Card>
      </View>
    </ModalWindow>
  );
}

const column = (key: string, minWidth: number, width: string) => ({
  key,
  title: t(key),
  width,
  style: { minWidth, overflowWrap: 'anywhere', whiteSpace: 'pre-wrap' } as const,
});

/** Renders nothing without fields. */
function FieldTable({
  title,
  note,
  fields,
}: {
  title: string;
  note?: string;
  fields: UpstreamFieldChange[] | undefined;
}) {
  if (!fields?.length) return null;
  const columns = [
    { ...column('dataChangesField', 160, '30%'), rowHeader: true },
    column('dataChangesOld', 140, '35%'),
    column('dataChangesNew', 140, '35%'),
  ];
  return (
    <View style={sheet.lines}>
      <Subheading>{title}</Subheading>
      {note ? <Caption>{note}</Caption> : null}
      <Table label={title} columns={columns} minWidth={440}>
        {fields.map(({ field_id, field_label, category_code, subcategory_code, ...values }) => (
          <TableRow
            key={field_id}
            cells={[
              <div key="field">
                <div>{field_label || field_id}</div>
                <Caption>{joined([field_id, category_code, subcategory_code])}</Caption>
              </div>,
              values.previous_value_display,
              values.current_value_display,
            ]}
          />
        ))}
      </Table>
    </View>
  );
}

const sheet = StyleSheet.create({
  backdrop: { flex: 1, alignItems: 'center', justifyContent: 'center', paddingHorizontal: spacing.sm },
  box: { width: '100%', maxWidth: 860, maxHeight: '92%' },
  scroll: { flexGrow: 0, flexShrink: 1 },
  content: { gap: spacing.md },
  lines: { gap: spacing.xxs },
  buttons: { flexDirection: 'row', flexWrap: 'wrap', justifyContent: 'flex-end', gap: spacing.xs },
});
