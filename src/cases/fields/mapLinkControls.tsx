/** Controls that open a place in a map. */
import { StyleSheet, Text } from 'react-native';
import { Row, useUiStyles } from '../../kit/phone/ui';
import { Strokes } from '../../kit/Strokes';
import { Touchable } from '../../kit/Touchable';
import { controls, radius, useTheme } from '../../kit/theme/theme';
import { t } from '../../language/i18n';
import { platformName } from '../../platform/build';
import { openAddress } from '../../platform/dialogs';
import { directionsUrl, mapsUrl } from './mapLinks';

/**
 * The first subpath is the outline, with its tip at 12, 21. The second is the hole: two half arcs
 * of radius 2.5 around 12, 9.5.
 */
const PIN_PATH =
  'M12 21s7 -6.2 7 -11.5a7 7 0 0 0 -14 0c0 5.3 7 11.5 7 11.5zM9.5 9.5a2.5 2.5 0 1 0 5 0a2.5 2.5 0 1 0 -5 0';
/**
 * Six decimals of a degree are about a tenth of a metre. Only the caption is rounded; the links
 * carry the numbers as they came.
 */
const COORDINATE_DIGITS = 6;

interface PlaceProps {
  latitude: number | null | undefined;
  longitude: number | null | undefined;
}

/**
 * Tests for a finite number and not for truth, because 0 is a real latitude and longitude. Null,
 * undefined, NaN and the infinities fail.
 */
const isNumber = (value: number | null | undefined): value is number => Number.isFinite(value);
/**
 * Starts opening without waiting. The catch keeps a rejected promise from going unhandled; the
 * press then simply has no effect here.
 */
const open = (url: string) => void openAddress(url).catch(() => {});

export function MapsPinButton({ latitude, longitude }: PlaceProps) {
  const { ui } = useTheme();
  // Stands after the hook, so that the order of hooks stays the same when coordinates arrive or
  // vanish between renders.
  if (!isNumber(latitude) || !isNumber(longitude)) return null;
  return (
    <Touchable
      accessibilityRole="link"
      accessibilityLabel={t('openInMaps')}
      onPress={() => open(directionsUrl(latitude, longitude, platformName()))}
      style={sheet.pin}
      testID="case-maps-link"
    >
      <Strokes path={PIN_PATH} color={ui.primary} size={24} />
    </Touchable>
  );
}

export function MapsLink({ latitude, longitude }: PlaceProps) {
  const { ui, typography } = useTheme();
  const styles = useUiStyles();
  if (!isNumber(latitude) || !isNumber(longitude)) return null;
  return (
    <Row>
      <Touchable accessibilityRole="link" onPress={() => open(mapsUrl(latitude, longitude))} style={sheet.link}>
        <Text style={[styles.text, { color: ui.primary }]}>{t('openInMaps')}</Text>
      </Touchable>
      <Text style={[typography.caption, { color: ui.mutedForeground }]}>
        {[latitude, longitude].map((degrees) => degrees.toFixed(COORDINATE_DIGITS)).join(', ')}
      </Text>
    </Row>
  );
}

const sheet = StyleSheet.create({
  pin: {
    minWidth: controls.minTouchTarget,
    minHeight: controls.minTouchTarget,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: radius.md,
  },
  link: { minHeight: controls.minTouchTarget, justifyContent: 'center' },
});
