/** The card in which every list shows a death, and the styles for what its callers add to it. */
import type { ReactNode } from 'react';
import { type StyleProp, StyleSheet, Text, View, type ViewStyle } from 'react-native';
import { monoFont, useUiStyles } from '../kit/phone/ui';
import { controls, radius, spacing, type Theme, useTheme } from '../kit/theme/theme';
import { formatDisplayTimestamp } from '../language/dateText';
import { t } from '../language/i18n';
import { sexLabel } from '../language/sexLabel';
import { MapsPinButton } from './fields/mapLinkControls';

/**
 * One short piece of text on the card, such as the age or the area. The key also ends up in the
 * testID of its line, so renaming one breaks tests that look for it.
 */
interface Fact {
  /** Unique within its list. */
  key: string;
  text: string;
  /** Read out instead of the text. */
  a11y?: string | undefined;
}

/**
 * Only the tones accent and warning have looks of their own; any other shows the plain badge. The
 * label is the React key as well, so two badges on one card need different labels.
 */
interface CaseBadge {
  label: string;
  tone?: string | undefined;
}

/**
 * Nearly everything may be absent, and what is absent leaves no gap. Only the title and the list
 * of badges are required, and that list may be empty.
 */
interface CaseCardProps {
  title: string;
  titleTestID?: string | undefined;
  caseId?: string | null | undefined;
  ageYears?: number | string | null | undefined;
  sex?: string | null | undefined;
  /** Shown as it is. */
  dateOfDeath?: string | null | undefined;
  area?: string | null | undefined;
  lastContactAt?: string | null | undefined;
  nextVisitAt?: string | null | undefined;
  extra?: readonly Fact[] | undefined;
  badges: readonly CaseBadge[];
  actions?: ReactNode;
  /**
   * Leaving it undefined hides the map button, while null still shows it.
   */
  latitude?: number | null | undefined;
  longitude?: number | null | undefined;
  testID?: string | undefined;
  /** Lines under the facts. */
  children?: ReactNode;
  /** The case id and the first facts stand under the title, not beside it. */
  idBelowTitle?: boolean | undefined;
}

/** A fact whose text and reading aloud come from the string tables; none without a value. */
function fact(key: string, value: unknown, textKey: string, readKey?: string, name = 'value'): Fact[] {
  // Compares with each empty value by name because zero is a real one: an age of 0 must still
  // show. The result is a list, so callers can spread it and an absent fact simply adds nothing.
  if (value === undefined || value === null || value === '') return [];
  // The name must match the placeholder in the string: most texts use value, the next visit uses
  // date.
  const values = { [name]: value };
  // Without a reading key there is no label, and the visible text is read out instead.
  return [{ key, text: t(textKey, values), a11y: readKey && t(readKey, values) }];
}

/**
 * Sorts the values into three groups of facts, about the person, the death and the contact, and
 * lays them out under the title. A group without facts takes no line.
 */
export function CaseCard({
  title,
  titleTestID,
  caseId,
  ageYears,
  sex,
  dateOfDeath,
  area,
  lastContactAt,
  nextVisitAt,
  extra = [],
  badges,
  actions,
  latitude,
  longitude,
  testID,
  children,
  idBelowTitle = false,
}: CaseCardProps) {
  const styles = useCaseCardStyles();
  const ui = useUiStyles();
  // Turned into text first, since the same word is shown and also put into the sentence that is
  // read out.
  const sexText = sexLabel(sex);
  const person: Fact[] = [
    ...fact('age', ageYears, 'metaAgeYears', 'metaAgeA11y'),
    ...(sexText ? [{ key: 'sex', text: sexText, a11y: t('metaSexA11y', { value: sexText }) }] : []),
  ];
  const death = [...fact('died', dateOfDeath, 'metaDied', 'metaDiedA11y'), ...fact('area', area, 'metaArea')];
  // The caller's extra facts come last and share the list with these two, so their keys must not
  // be lastContact or nextVisit.
  const contact = [
    ...fact('lastContact', formatDisplayTimestamp(lastContactAt), 'metaLastContact'),
    ...fact('nextVisit', formatDisplayTimestamp(nextVisitAt), 'actionVisit', undefined, 'date'),
    ...extra,
  ];
  // The foot is drawn only if something stands in it. A case id counts only when it isn't already
  // under the title.
  const hasFoot = Boolean(actions) || latitude !== undefined || Boolean(caseId && !idBelowTitle);
  // Shared by both places where the id can stand, so it is read out the same way in each.
  const idLabel = caseId ? t('metaCaseIdA11y', { value: caseId }) : undefined;
  return (
    <View style={ui.card} testID={testID}>
      <View style={[styles.line, sheet.top]}>
        <View style={styles.titleGroup}>
          <Text style={styles.cardTitle} testID={titleTestID}>
            {title}
          </Text>
          {!idBelowTitle && <Facts facts={person} styles={styles} />}
          {idBelowTitle && (caseId || person.length > 0) && (
            <View style={styles.factList}>
              {caseId ? (
                <Text accessibilityLabel={idLabel} style={styles.caseIdMuted} testID="case-id-line">
                  {caseId}
                </Text>
              ) : null}
              <Facts facts={person} styles={styles} small />
            </View>
          )}
        </View>
        {badges.length > 0 && (
          <View style={styles.badgeRow}>
            {badges.map((badge) => (
              <Badge key={badge.label} {...badge} styles={styles} />
            ))}
          </View>
        )}
      </View>
      <Facts facts={death} styles={styles} style={styles.factLine} />
      <Facts facts={contact} styles={styles} style={styles.factLine} />
      {children}
      {hasFoot && (
        <View style={styles.line}>
          <View style={styles.cardActions}>
            {actions}
            {latitude !== undefined && <MapsPinButton latitude={latitude} longitude={longitude} />}
          </View>
          {caseId && !idBelowTitle ? (
            <Facts facts={[{ key: 'caseId', text: caseId, a11y: idLabel }]} styles={styles} />
          ) : null}
        </View>
      )}
    </View>
  );
}

/**
 * Takes the styles from the card for the same reason as Facts does.
 */
function Badge({ label, tone, styles }: CaseBadge & { styles: CaseCardStyles }) {
  // For other tones the empty list leaves both values undefined, which React Native ignores in a
  // style array, so the basic badge remains.
  const [pill, text] =
    tone === 'accent'
      ? [styles.badgeAccent, styles.badgeAccentText]
      : tone === 'warning'
        ? [styles.badgeWarning, styles.badgeWarningText]
        : [];
  return (
    <View style={[styles.badge, pill]}>
      <Text style={[styles.badgeText, text]}>{label}</Text>
    </View>
  );
}

/**
 * The small look is the muted caption that the card uses for facts under its title.
 */
interface FactListProps {
  facts: readonly Fact[];
  style?: StyleProp<ViewStyle>;
  small?: boolean | undefined;
}

/**
 * For lists of facts outside a card: it fetches the styles itself, where the card would hand them
 * down.
 */
export function FactList(props: FactListProps) {
  return <Facts {...props} styles={useCaseCardStyles()} />;
}

/** The card hands its styles down: looked up for every line, they would make long lists slow. */
function Facts({ facts, style, small = false, styles }: FactListProps & { styles: CaseCardStyles }) {
  // An empty list would still take up a gap in the layout and be there for screen readers.
  if (facts.length === 0) return null;
  return (
    <View accessibilityRole="list" style={[styles.factList, style]}>
      {facts.map(({ key, text, a11y }) => (
        <Text
          key={key}
          role="listitem"
          {...(a11y && { accessibilityLabel: a11y })}
          style={small ? styles.factSmall : styles.fact}
          testID={`case-fact-${key}`}
        >
          {text}
        </Text>
      ))}
    </View>
  );
}

/**
 * Placed after the line style, so it overrides the centring there and keeps badges level with the
 * first line of a long title.
 */
const sheet = StyleSheet.create({ top: { alignItems: 'flex-start' } });

/**
 * Builds every style that depends on the theme, including those that only the callers of
 * useCaseCardStyles use. Whatever is read from the theme here must also be told apart by the key
 * in that hook.
 */
function makeStyles({ ui, typography, textScale }: Theme) {
  const subhead = { ...typography.subhead, color: ui.foreground };
  const muted = { ...typography.caption, color: ui.mutedForeground };
  // The constant assertion keeps the exact words as types; as plain strings they would not be
  // accepted as style values.
  const wrapping = { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center' } as const;
  // The title group starts from no width and grows, but keeps at least half the line, so wide
  // badges wrap below it. The line height of a badge grows with the text: 22 becomes 33 at a scale
  // of 1.5.
  return StyleSheet.create({
    line: { ...wrapping, justifyContent: 'space-between', columnGap: spacing.sm, rowGap: spacing.xs },
    titleGroup: { flexShrink: 1, flexGrow: 1, flexBasis: 0, minWidth: '50%', gap: spacing.xxs },
    cardTitle: { ...typography.headline, color: ui.foreground },
    factList: { ...wrapping, columnGap: spacing.sm, rowGap: spacing.xxs },
    factLine: { width: '100%' },
    fact: subhead,
    factSmall: muted,
    caseId: { ...subhead, fontFamily: monoFont },
    caseIdMuted: { ...muted, fontFamily: monoFont },
    badgeRow: { ...wrapping, maxWidth: '100%', gap: spacing.xxs },
    badge: { borderRadius: radius.full, paddingHorizontal: spacing.sm, backgroundColor: ui.muted },
    badgeAccent: { borderColor: ui.primary, backgroundColor: ui.accent },
    badgeWarning: { borderColor: ui.warningBorder, backgroundColor: ui.warning },
    badgeText: { ...subhead, lineHeight: 22 * textScale, fontWeight: '600' },
    badgeAccentText: { color: ui.accentForeground },
    badgeWarningText: { color: ui.warningForeground },
    noticeBanner: {
      borderWidth: 1,
      borderRadius: radius.md,
      padding: spacing.sm,
      gap: spacing.xs,
      borderColor: ui.border,
      backgroundColor: ui.muted,
    },
    noticeBannerDanger: { borderColor: ui.destructiveText, backgroundColor: ui.destructiveSoft },
    noticeBannerWarning: { borderColor: ui.warningBorder, backgroundColor: ui.warning },
    noticeWarningText: { ...subhead, color: ui.warningForeground },
    noticeBannerAccent: { borderColor: ui.primary, backgroundColor: ui.accent },
    noticeText: subhead,
    cardActions: { ...wrapping, flexGrow: 1, flexShrink: 1, gap: spacing.xs },
    actionButton: { minHeight: controls.minTouchTarget },
    listHeader: { ...wrapping, gap: spacing.xs },
  });
}

type CaseCardStyles = ReturnType<typeof makeStyles>;

/**
 * Shared by all cards for as long as the app runs. It holds one set of styles for each combination
 * of settings met so far, which stays a small number.
 */
const made = new Map<string, CaseCardStyles>();

/**
 * Gives all callers under the same settings the very same styles, so a long list builds them once
 * and not for each card.
 */
export function useCaseCardStyles(): CaseCardStyles {
  const theme = useTheme();
  // Must name each setting that changes the colours or sizes used in makeStyles. If one were left
  // out, cards would keep the old look after it changed.
  const key = [theme.mode, theme.highContrast, theme.textScale].join('|');
  const styles = made.get(key) ?? makeStyles(theme);
  // After a hit this stores the same object again and changes nothing.
  made.set(key, styles);
  return styles;
}
