/** What was edited in ODK after a case was coded. It only shows and reports; the screen confirms and sends. */
import { useEffect } from 'react';
import { ScrollView, StyleSheet, Text, View } from 'react-native';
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

/**
 * The dialog keeps no state. `loading`, `error` and `details` are shown independently of each
 * other, so an error can stand above details that are already there.
 */
interface UpstreamChangesDialogProps {
  formId: string;
  /**
   * Undefined until the changes are known. Without it there is nothing to decide on, so the notes
   * and the buttons for accepting and keeping are left out and just the close button remains.
   */
  details: UpstreamChangeDetails | undefined;
  loading: boolean;
  error: string;
  /**
   * Neither this nor `onKeep` closes the dialog from in here; whoever handles them also decides
   * when it goes.
   */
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
    // Listens on the document, so the key works wherever the focus is.
    const onKey = ({ key }: KeyboardEvent) => key === 'Escape' && onClose();
    document.addEventListener('keyup', onKey);
    // Removal needs the same function that was added, which is why `onKey` is a constant within
    // the effect. The effect runs again when `onClose` changes, so that Escape doesn't call an
    // outdated one.
    return () => document.removeEventListener('keyup', onKey);
  }, [onClose]);

  // The title and the buttons stand outside the scrolling part and stay in view however long the
  // tables get. If no data fields changed, a sentence says so, whether the list is empty or
  // absent; the other two kinds of change simply don't appear.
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

/**
 * The key doubles as the text key of the title. 'pre-wrap' keeps the spaces and line breaks of a
 * value, without which a change in formatting could look like no change, and 'anywhere' breaks
 * long values that contain no spaces.
 */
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
  /**
   * Also names the table or list for screen readers, which would otherwise meet up to three alike.
   */
  title: string;
  note?: string;
  fields: UpstreamFieldChange[] | undefined;
}) {
  const { narrow } = useTheme();
  // Covers a missing list as well as an empty one. It stands after useTheme because a hook may not
  // be skipped.
  if (!fields?.length) return null;
  // The shares add up to 100%, and the minimum widths 160 + 140 + 140 give the 440 that the table
  // asks for below. Change one and the other has to follow.
  const columns = [
    { ...column('dataChangesField', 160, '30%'), rowHeader: true },
    column('dataChangesOld', 140, '35%'),
    column('dataChangesNew', 140, '35%'),
  ];
  // The cells go by position, so they must keep the order of `columns`: field, old, new. An empty
  // label falls back to the field's id, which also serves as the React key and so has to be unique
  // within one list.
  return (
    <View style={sheet.lines}>
      <Subheading>{title}</Subheading>
      {note ? <Caption>{note}</Caption> : null}
      {narrow ? (
        <View role="list" aria-label={title}>
          {fields.map((field) => (
            <NarrowField key={field.field_id} field={field} />
          ))}
        </View>
      ) : (
        <Table label={title} columns={columns} minWidth={440}>
          {fields.map((field) => (
            <TableRow
              key={field.field_id}
              cells={[
                <div key="field">
                  <div>{field.field_label || field.field_id}</div>
                  <Caption>{codesOf(field)}</Caption>
                </div>,
                field.previous_value_display,
                field.current_value_display,
              ]}
            />
          ))}
        </Table>
      )}
    </View>
  );
}

/**
 * Shared by the wide and the narrow layout, so both identify a field by the same codes. It keeps
 * the id readable when a label takes its place above.
 */
const codesOf = ({ field_id, category_code, subcategory_code }: UpstreamFieldChange) =>
  joined([field_id, category_code, subcategory_code]);

/** Both values side by side under the field: a third column would have to be scrolled to, and be missed. */
function NarrowField({ field }: { field: UpstreamFieldChange }) {
  const { ui, typography } = useTheme();
  const text = [typography.subhead, { color: ui.foreground }];
  // The caption stays even when `shown` is undefined, so a value that was added or removed still
  // shows an empty side next to the other.
  const value = (labelKey: string, shown: string | undefined) => (
    <View style={sheet.value}>
      <Caption>{t(labelKey)}</Caption>
      <Text style={text}>{shown}</Text>
    </View>
  );
  // The two values share the width equally: `flex: 1` with a minimum of 0 stops a long one from
  // pushing its neighbour aside.
  return (
    <View role="listitem" style={[sheet.field, { borderColor: ui.separator }]}>
      <View>
        <Text style={[text, sheet.name]}>{field.field_label || field.field_id}</Text>
        <Caption>{codesOf(field)}</Caption>
      </View>
      <View style={sheet.values}>
        {value('dataChangesOld', field.previous_value_display)}
        {value('dataChangesNew', field.current_value_display)}
      </View>
    </View>
  );
}

/**
 * The scrolling part doesn't grow but may shrink. A short list therefore gives a small box, and a
 * long one scrolls once the box reaches 92% of the height.
 */
const sheet = StyleSheet.create({
  backdrop: { flex: 1, alignItems: 'center', justifyContent: 'center', paddingHorizontal: spacing.sm },
  box: { width: '100%', maxWidth: 860, maxHeight: '92%' },
  scroll: { flexGrow: 0, flexShrink: 1 },
  content: { gap: spacing.md },
  lines: { gap: spacing.xxs },
  name: { fontWeight: '600' },
  field: { gap: spacing.xs, paddingVertical: spacing.xs, borderTopWidth: 1 },
  values: { flexDirection: 'row', gap: spacing.sm },
  value: { flex: 1, minWidth: 0 },
  buttons: { flexDirection: 'row', flexWrap: 'wrap', justifyContent: 'flex-end', gap: spacing.xs },
});
