/** The pictograms of all screens by name, and the view that draws one. */
import type { ReactNode } from 'react';
import { View } from 'react-native';
import { Strokes } from './Strokes';
import { symbolStrokes } from './symbols';

/** The names of one symbol in the two platforms' symbol sets; the drawing goes by the second. */
export interface IconName {
  /**
   * Name of the symbol in the first set. `Icon` below does not read it, so changing it leaves the
   * drawing as it is.
   */
  ios: string;
  /**
   * The name `Icon` hands to `symbolStrokes`. A name without strokes there ends in the fallback.
   */
  android: string;
}

/**
 * `as const` keeps the keys and symbol names as literal types, so a misspelt `icons.clsoe` fails
 * to compile, while `satisfies` checks that every entry has both names. Keys stand for uses, not
 * shapes: `code` and `codedCases` both draw `verified`, and `back` and `previous` share the first
 * name but differ in the second, so they are drawn differently. Change one entry without assuming
 * that its twin follows.
 */
export const icons = {
  info: { ios: 'info.circle.fill', android: 'info' },
  warning: { ios: 'exclamationmark.triangle.fill', android: 'warning' },
  error: { ios: 'exclamationmark.circle.fill', android: 'error' },
  success: { ios: 'checkmark.circle.fill', android: 'check_circle' },
  chevronRight: { ios: 'chevron.right', android: 'chevron_right' },
  calendar: { ios: 'calendar', android: 'calendar_today' },
  close: { ios: 'xmark.circle.fill', android: 'cancel' },
  home: { ios: 'house', android: 'home' },
  interviews: { ios: 'list.bullet.rectangle', android: 'list_alt' },
  code: { ios: 'checkmark.seal', android: 'verified' },
  review: { ios: 'checkmark.circle', android: 'task_alt' },
  register: { ios: 'plus.circle', android: 'add_circle' },
  sync: { ios: 'arrow.triangle.2.circlepath', android: 'sync' },
  back: { ios: 'chevron.left', android: 'arrow_back_ios_new' },
  help: { ios: 'questionmark.circle', android: 'help' },
  language: { ios: 'translate', android: 'translate' },
  show: { ios: 'eye', android: 'visibility' },
  hide: { ios: 'eye.slash', android: 'visibility_off' },
  qr: { ios: 'qrcode.viewfinder', android: 'qr_code_scanner' },
  atSign: { ios: 'at', android: 'alternate_email' },
  phoneOnly: { ios: 'iphone', android: 'phone_android' },
  play: { ios: 'play.fill', android: 'play_arrow' },
  pause: { ios: 'pause.fill', android: 'pause' },
  rotate: { ios: 'rotate.right', android: 'rotate_right' },
  rotateLeft: { ios: 'rotate.left', android: 'rotate_left' },
  previous: { ios: 'chevron.left', android: 'chevron_left' },
  zoomIn: { ios: 'plus.magnifyingglass', android: 'zoom_in' },
  zoomOut: { ios: 'minus.magnifyingglass', android: 'zoom_out' },
  resetView: { ios: 'arrow.counterclockwise', android: 'fit_screen' },
  accepted: { ios: 'checkmark', android: 'check' },
  settings: { ios: 'gearshape', android: 'settings' },
  lock: { ios: 'lock', android: 'lock' },
  switchUser: { ios: 'person.2', android: 'group' },
  signOut: { ios: 'rectangle.portrait.and.arrow.right', android: 'logout' },
  localCases: { ios: 'iphone', android: 'phone_android' },
  onlineCases: { ios: 'cloud', android: 'cloud' },
  codedCases: { ios: 'checkmark.seal', android: 'verified' },
  menu: { ios: 'line.3.horizontal', android: 'menu' },
  dismiss: { ios: 'xmark', android: 'close' },
  attachments: { ios: 'paperclip', android: 'attach_file' },
} as const satisfies Record<string, IconName>;

/**
 * What `sectionIcon` answers when a section has no icon name, or one that the map below does not
 * hold.
 */
const FOLDER: IconName = { ios: 'folder', android: 'folder_open' };

/**
 * Keys are matched whole, with prefix and case: `fa-lungs` gives `pulmonology`, while `lungs` or
 * `FA-LUNGS` gives the folder. As this is a Map and not a plain object, a name such as
 * `constructor` finds nothing inherited.
 */
const SECTION_ICONS: ReadonlyMap<string, IconName> = new Map([
  ['fa-brain', { ios: 'brain.head.profile', android: 'psychology' }],
  ['fa-female', { ios: 'figure.stand.dress', android: 'female' }],
  ['fa-allergies', { ios: 'allergens', android: 'allergy' }],
  ['fa-info-circle', { ios: 'info.circle', android: 'info' }],
  ['fa-history', { ios: 'clock.arrow.circlepath', android: 'history' }],
  ['fa-lungs', { ios: 'lungs', android: 'pulmonology' }],
  ['fa-baby', { ios: 'figure.child', android: 'child_care' }],
  ['fa-user', { ios: 'person', android: 'person' }],
  ['fa-first-aid', { ios: 'cross.case', android: 'medical_services' }],
  ['fa-hospital-alt', { ios: 'cross.circle', android: 'local_hospital' }],
  ['fa-thermometer', { ios: 'thermometer.medium', android: 'thermostat' }],
  ['fa-file-medical-alt', { ios: 'doc.text', android: 'description' }],
  ['fa-capsules', { ios: 'pills', android: 'medication' }],
  ['fa-baby-carriage', { ios: 'stroller', android: 'stroller' }],
  ['fa-users', { ios: 'person.2', android: 'group' }],
]);

/** The icon for a section's own icon name, a folder where there is none. */
export const sectionIcon = (name: string | null | undefined): IconName => SECTION_ICONS.get(name ?? '') ?? FOLDER;

/**
 * What a caller hands to `Icon`.
 */
export interface IconProps {
  /**
   * The pair itself, not its key: pass `icons.close` or the result of `sectionIcon`.
   */
  name: IconName;
  /**
   * Goes to the strokes alone; a fallback has to bring its own colour.
   */
  color: string;
  /**
   * Width and height of the drawing and of the empty square. A fallback from the caller is not
   * resized to it.
   */
  size?: number | undefined;
  /** Shown where there is no such symbol; an empty square if absent, so that nothing moves. */
  fallback?: ReactNode;
  /** Without one, screen readers pass over the icon. */
  accessibilityLabel?: string | undefined;
}

/**
 * Picks the drawing first and wraps it second, so a fallback is hidden from or named to screen
 * readers just as the strokes would be.
 */
export function Icon({ name, color, size = 20, fallback, accessibilityLabel }: IconProps) {
  // A missing or empty path leads to the fallback. There `??` lets only null and undefined through
  // to the empty square, so a fallback of `false` draws nothing and keeps no room.
  const path = symbolStrokes(name.android);
  const drawing = path ? (
    <Strokes path={path} color={color} size={size} />
  ) : (
    (fallback ?? <View style={{ width: size, height: size }} />)
  );
  // Compared with undefined rather than tested for truth: an empty label still makes the icon an
  // image of its own for screen readers.
  return accessibilityLabel === undefined ? (
    <View aria-hidden>{drawing}</View>
  ) : (
    <View accessible accessibilityRole="image" accessibilityLabel={accessibilityLabel}>
      {drawing}
    </View>
  );
}
