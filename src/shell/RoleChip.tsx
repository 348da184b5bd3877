/** A role as a small coloured chip, alone or in the middle of a sentence. */
import type { ReactNode } from 'react';
import { type StyleProp, StyleSheet, Text, type TextStyle, View } from 'react-native';
import { radius, roleTone, spacing, useTheme } from '../kit/theme/theme';
import { type TextParams, t } from '../language/i18n';
import { roleLabelKey } from './roles';

interface RoleChipProps {
  role: string;
  /** Instead of the role's own name. */
  label?: string | undefined;
  /**
   * Joined to the label through a translated text, so that each language sets its own order. An
   * empty string counts as none.
   */
  cadre?: string | undefined;
  /** In the app's colour instead of the role's. */
  plain?: boolean | undefined;
}

/**
 * The role's own name is used only when `label` is undefined; an empty string would be shown as it
 * is.
 */
export function RoleChip({ role, label = t(roleLabelKey(role)), cadre, plain = false }: RoleChipProps) {
  const { ui, mode, typography, textScale } = useTheme();
  // Without a border, as in the plain tone, the chip gets a minimum height instead: 28 at a text
  // scale of 1, 42 at 1.5, and still 28 at 0.8.
  const tone = plain ? { bg: ui.primaryTint, border: undefined, fg: ui.primary } : roleTone(mode, role);
  return (
    <View
      testID={`role-chip-${role}`}
      style={[
        sheet.chip,
        { backgroundColor: tone.bg },
        tone.border ? { borderWidth: 1, borderColor: tone.border } : { minHeight: 28 * Math.max(1, textScale) },
      ]}
    >
      <Text style={[typography.caption, { lineHeight: 18 * textScale, fontWeight: '600', color: tone.fg }]}>
        {cadre ? t('orgRoleCadre', { role: label, cadre }) : label}
      </Text>
    </View>
  );
}

export const RoleChips = ({ children }: { children?: ReactNode }) => <View style={sheet.chips}>{children}</View>;

/** Stands in the translated sentence where the chips belong. */
export const ROLE_MARKER = '\u0001';

interface RoleSentenceProps {
  /** Key of a text with the placeholder {roles}. */
  k: string;
  /**
   * An entry named `roles` has no effect, because the marker overwrites it.
   */
  params?: TextParams | undefined;
  roles: readonly Omit<RoleChipProps, 'plain'>[];
  textStyle?: StyleProp<TextStyle>;
}

export function RoleSentence({ k, params, roles, textStyle }: RoleSentenceProps) {
  // "You are {roles} here" splits into "You are" and "here", with the chips between. A placeholder
  // at the start leaves `before` empty, and no text is drawn for it. Without a placeholder the
  // chips follow the whole sentence; text after a second one would be dropped.
  const [before = '', after = ''] = t(k, { ...params, roles: ROLE_MARKER })
    .split(ROLE_MARKER)
    .map((part) => part.trim());
  return (
    <RoleChips>
      {before ? <Text style={textStyle}>{before}</Text> : null}
      {roles.map((role) => (
        <RoleChip key={[role.role, role.cadre, role.label].join('|')} {...role} />
      ))}
      {after ? <Text style={textStyle}>{after}</Text> : null}
    </RoleChips>
  );
}

/**
 * `alignSelf` keeps a chip as wide as its text where a column would stretch it.
 */
const sheet = StyleSheet.create({
  chip: {
    alignSelf: 'flex-start',
    justifyContent: 'center',
    borderRadius: radius.full,
    paddingHorizontal: spacing.xs,
    paddingVertical: 2,
  },
  chips: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: spacing.xxs },
});
