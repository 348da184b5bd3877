import { type StyleProp, StyleSheet, Text, View, type ViewStyle } from 'react-native';
import { Button, ErrorText } from '../../kit/phone/phoneControls';
import { Card } from '../../kit/phone/phoneLists';
import { Row, useUiStyles } from '../../kit/phone/ui';
import { useTheme } from '../../kit/theme/theme';
import { t } from '../../language/i18n';
import { IdentifierFields } from '../fields/identifierFields';
import { type IdentifierPanelProps, useIdentifierPanel } from './useIdentifierPanel';

/** The button, and behind it the form, with which a case's registration numbers are added or changed. */
export function IdentifierPanel({
  buttonStyle,
  ...props
}: IdentifierPanelProps & { buttonStyle?: StyleProp<ViewStyle> }) {
  const styles = useUiStyles();
  const { ui } = useTheme();
  const { types, wasStale, open, panel } = useIdentifierPanel(props);

  if (types.error) {
    return (
      <Text testID="identifier-types-error" accessibilityRole="alert" style={styles.error}>
        {t('idTypesLoadFailed')}
      </Text>
    );
  }
  if (!types.data?.length) return null;
  if (!panel) {
    return (
      <>
        <Button
          size="sm"
          kind="secondary"
          style={[sheet.button, buttonStyle]}
          label={t('idAddAction')}
          onPress={open}
        />
        {wasStale && (
          <View style={sheet.wide}>
            <ErrorText text={t('idStaleReloaded')} />
          </View>
        )}
      </>
    );
  }
  const { values, errors, warnings, message, saving, onChange, onContinue, onEdit } = panel;
  const isWarned = Object.keys(warnings).length > 0;
  return (
    <Card testID="identifier-panel" style={[sheet.wide, sheet.panel, { borderColor: ui.border }]}>
      <IdentifierFields
        edge
        types={types.data}
        disabled={saving}
        {...{ values, errors, warnings, onChange, onContinue, onEdit }}
      />
      {message !== '' && (
        <Text accessibilityRole="alert" style={isWarned ? styles.muted : styles.error}>
          {message}
        </Text>
      )}
      <Row>
        <Button size="sm" label={t('save')} loading={saving} disabled={isWarned} onPress={panel.save} />
        <Button size="sm" kind="secondary" label={t('cancel')} disabled={saving} onPress={panel.close} />
      </Row>
    </Card>
  );
}

const sheet = StyleSheet.create({
  button: { alignSelf: 'flex-start' },
  wide: { width: '100%' },
  panel: { borderWidth: 1 },
});
