/** The "Help" pill of a page of the browser front end, and the drawer with the page's guide. */
import { useState } from 'react';
import { Pressable, ScrollView, type StyleProp, StyleSheet, Text, View, type ViewStyle } from 'react-native';
import { heading } from '../../kit/accessibility';
import { ModalWindow } from '../../kit/ModalWindow';
import { Button } from '../../kit/phone/phoneControls';
import { useUiStyles } from '../../kit/phone/ui';
import { Touchable } from '../../kit/Touchable';
import { controls, radius, spacing, useTheme } from '../../kit/theme/theme';
import { useLoad } from '../../lib/useLoad';
import { cachedHelp, fetchContextualHelp, openHelpGuide, writeExpandedPreference } from './contextualHelp';
import { builtInHelp, type HelpEntry } from './helpTexts';

interface ContextualHelpBannerProps {
  screen: string;
  testID?: string | undefined;
  style?: StyleProp<ViewStyle>;
}

export const ContextualHelpBanner = (props: ContextualHelpBannerProps) => <Banner key={props.screen} {...props} />;

function Banner({ screen, testID = `contextual-help-${screen}`, style }: ContextualHelpBannerProps) {
  const { ui, typography } = useTheme();
  const [open, setOpen] = useState(false);
  const { data } = useLoad([screen], () => fetchContextualHelp(screen), { paused: !open });
  const entry = data ?? cachedHelp(screen) ?? builtInHelp(screen);
  const toggle = () => {
    setOpen(!open);
    writeExpandedPreference(screen, !open);
  };
  return (
    <View accessibilityRole="summary" aria-label="Contextual help" testID={testID} style={[sheet.banner, style]}>
      <Touchable
        id="tamsel-help-trigger"
        testID={`contextual-help-toggle-${screen}`}
        accessibilityLabel={open ? 'Hide guide' : 'How this screen works'}
        accessibilityState={{ expanded: open }}
        hitSlop={spacing.xs}
        onPress={toggle}
        style={({ pressed }) => [sheet.pill, { backgroundColor: ui.primary }, pressed && sheet.pressed]}
      >
        <Text style={[sheet.mark, { backgroundColor: ui.primaryForeground, color: ui.primary }]}>?</Text>
        <Text style={[typography.subhead, sheet.bold, { color: ui.primaryForeground }]}>Help</Text>
      </Touchable>
      {open ? (
        <Drawer screen={screen} entry={entry} onClose={toggle} />
      ) : (
        <View style={sheet.screenReadersOnly}>
          <Text style={{ color: ui.foreground }}>{entry.summary}</Text>
          <GuideLink screen={screen} entry={entry} unseen />
        </View>
      )}
    </View>
  );
}

interface GuideProps {
  screen: string;
  entry: HelpEntry;
}

function GuideLink({ screen, entry, unseen = false }: GuideProps & { unseen?: boolean }) {
  const { ui } = useTheme();
  const styles = useUiStyles();
  return (
    <Touchable
      accessibilityRole="link"
      accessibilityLabel={`Open ${entry.helpLabel}`}
      testID={`contextual-help-link-${screen}`}
      // The keyboard's focus must not vanish into what can't be seen.
      tabIndex={unseen ? -1 : 0}
      onPress={() => openHelpGuide(entry.helpSlug)}
      style={({ pressed }) => [styles.button, { backgroundColor: ui.primary }, pressed && sheet.pressed]}
    >
      <Text style={styles.buttonText}>Open Help Guide ↗</Text>
    </Touchable>
  );
}

function Points({ points, mark }: { points: string[]; mark: string }) {
  const { ui, typography } = useTheme();
  const text = [typography.subhead, { color: ui.foreground }];
  return points.map((point) => (
    <View key={point} style={sheet.point}>
      <Text aria-hidden style={text}>
        {mark}
      </Text>
      <Text style={[text, sheet.fill]}>{point}</Text>
    </View>
  ));
}

function Drawer({ screen, entry, onClose }: GuideProps & { onClose: () => void }) {
  const { ui, typography } = useTheme();
  const styles = useUiStyles();
  const edge = { borderColor: ui.border };
  return (
    <ModalWindow label={entry.title} onClose={onClose}>
      <View id="tamsel-help-flyout" testID={`contextual-help-flyout-${screen}`} style={sheet.overlay}>
        <Pressable
          aria-hidden
          tabIndex={-1}
          testID={`contextual-help-backdrop-${screen}`}
          onPress={onClose}
          style={[StyleSheet.absoluteFill, { backgroundColor: ui.scrim }]}
        />
        <View testID={`contextual-help-bullets-${screen}`} style={[sheet.drawer, edge, { backgroundColor: ui.card }]}>
          <View style={[sheet.header, edge]}>
            <View style={sheet.headerRow}>
              <Text
                style={[typography.caption, sheet.stage, { backgroundColor: ui.primaryTint, color: ui.foreground }]}
              >
                {entry.stageBadge}
              </Text>
              <Button
                label="Hide guide ▴"
                variant="ghost"
                size="sm"
                testID={`contextual-help-close-${screen}`}
                onPress={onClose}
              />
            </View>
            <Text {...heading(2)} style={styles.headline}>
              {entry.title}
            </Text>
          </View>
          <ScrollView role="group" aria-label={entry.title} tabIndex={0} contentContainerStyle={sheet.body}>
            <Text style={styles.text}>{entry.summary}</Text>
            <Points points={entry.bullets} mark="•" />
            {entry.sections.length > 0 && (
              <View testID={`contextual-help-sections-${screen}`} style={sheet.sections}>
                {entry.sections.map((section) => (
                  <View key={section.heading} style={[sheet.section, edge]}>
                    <Text {...heading(3)} style={styles.fieldLabel}>
                      {section.heading}
                    </Text>
                    <Points points={section.items} mark="‣" />
                  </View>
                ))}
              </View>
            )}
          </ScrollView>
          <View style={[sheet.footer, edge]}>
            <GuideLink screen={screen} entry={entry} />
          </View>
        </View>
      </View>
    </ModalWindow>
  );
}

const MARK_SIZE = 18;

const sheet = StyleSheet.create({
  banner: { alignSelf: 'flex-end' },
  pill: {
    minHeight: controls.compactHeight,
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.xs,
    paddingHorizontal: spacing.sm,
    borderRadius: radius.full,
  },
  mark: {
    width: MARK_SIZE,
    lineHeight: MARK_SIZE,
    borderRadius: radius.full,
    fontSize: 12,
    fontWeight: '700',
    textAlign: 'center',
  },
  bold: { fontWeight: '700' },
  pressed: { opacity: 0.85 },
  screenReadersOnly: { position: 'absolute', width: 1, height: 1, opacity: 0, overflow: 'hidden' },
  fill: { flex: 1 },
  overlay: { flex: 1, flexDirection: 'row', justifyContent: 'flex-end' },
  drawer: { width: '88%', maxWidth: 380, borderLeftWidth: 1 },
  header: { padding: spacing.md, gap: spacing.xs, borderBottomWidth: 1 },
  headerRow: { flexDirection: 'row', alignItems: 'center', justifyContent: 'space-between', gap: spacing.xs },
  stage: { flexShrink: 1, borderRadius: spacing.sm, paddingHorizontal: spacing.xs, paddingVertical: spacing.xxs },
  body: { padding: spacing.md, gap: spacing.sm },
  point: { flexDirection: 'row', gap: spacing.xs },
  sections: { gap: spacing.sm },
  section: { padding: spacing.sm, gap: spacing.xs, borderWidth: 1, borderRadius: radius.lg },
  footer: { padding: spacing.md, borderTopWidth: 1 },
});
