/**
 * Asks the person who answers for a death whether their own details may be taken down, and makes the record of what they
 * decided. Storing it is for the screens that show these panels, on the phone and in the browser.
 */
import { type ReactNode, useEffect, useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { heading, inLanguage } from '../../kit/accessibility';
import { CheckboxBox } from '../../kit/choices';
import { Button } from '../../kit/phone/phoneControls';
import { Card, Notice } from '../../kit/phone/phoneLists';
import { Touchable } from '../../kit/Touchable';
import { controls, radius, spacing, useTheme } from '../../kit/theme/theme';
import { t } from '../../language/i18n';
import { useStableCallback } from '../../lib/useStableCallback';
import type { ConsentConfig, ConsentDecision, ConsentEnvelope, ConsentMode, NoticeVersion } from '../../model/consent';
import type { CsrfContext } from '../../model/errors';
import { randomUUID } from '../../platform/crypto';
import {
  allRequiredPurposesGranted,
  buildSortedPurposeChoices,
  selectActiveNoticeVersion,
  verifyNoticeTextSha256,
} from '../../store/consent/noticeDigest';
import { fetchProjectConsentConfig } from './projectConsentConfig';

/** Purpose code to whether it is ticked. */
type Ticks = Readonly<Record<string, boolean>>;

/**
 * Each language is named in its own script. A code that is missing here is shown in capitals, so
 * 'ta' would read TA.
 */
const LANGUAGE_LABELS: ReadonlyMap<string, string> = new Map([
  ['en', 'English'],
  ['hi', 'हिन्दी'],
]);
/**
 * Text keys and not texts, so they are looked up while drawing. The record type makes the compiler
 * ask for an entry when a mode is added.
 */
const MODE_TEXTS: Record<ConsentMode, string> = {
  spoken: 'consentModeSpoken',
  tap: 'consentModeTap',
  signed: 'consentModeSigned',
};

/** What every decision says of the notice that was read out. */
const decisionOn = (notice: NoticeVersion, decision: ConsentDecision, ticks: Ticks) => ({
  notice_version_id: notice.notice_version_id,
  notice_language: notice.language,
  notice_sha256: notice.text_sha256,
  decision,
  purposes: buildSortedPurposeChoices(notice, ticks),
  supersedes_client_id: null,
  recorded_at: new Date().toISOString(),
});

/**
 * Gives a full set of unticked purposes for a refusal: a notice with purposes a and b gives { a:
 * false, b: false }.
 */
const noPurpose = ({ purposes }: NoticeVersion): Ticks => Object.fromEntries(purposes.map(({ code }) => [code, false]));

interface RespondentConsentPanelProps {
  /**
   * Where no notice can be chosen from it, the panel shows an error instead of the questions.
   */
  config: ConsentConfig | null | undefined;
  /** In which the notice is shown first. */
  language: string;
  /** Null for a decision taken with a registration. */
  clientDraftId: string | null;
  /**
   * Blocks agreeing and refusing while the caller stores a decision. Language, ticks and mode can
   * still be changed meanwhile.
   */
  busy?: boolean | undefined;
  /**
   * Asked for a new id at each decision, so agreeing and then refusing gives two records.
   */
  makeId?: (() => string) | undefined;
  /** False where the screen's own title says the same. */
  hasHeading?: boolean | undefined;
  /**
   * Called once per press. The panel doesn't remember that a decision was made; closing it or
   * moving on is up to the caller.
   */
  onDecision: (envelope: ConsentEnvelope) => void;
}

/**
 * Language, ticks, mode and witness are kept here, and the notice is chosen from them at each
 * render. A record comes into being when one of the two buttons is pressed, from what is on screen
 * at that moment.
 */
export function RespondentConsentPanel({
  config,
  language: firstLanguage,
  clientDraftId,
  busy = false,
  makeId = randomUUID,
  hasHeading = true,
  onDecision,
}: RespondentConsentPanelProps) {
  const { ui, typography } = useTheme();
  // The prop gives just the first value. After that the language buttons decide, and a changed
  // prop doesn't move the choice.
  const [language, setLanguage] = useState(firstLanguage);
  // Empty at the start: a code that isn't in here counts as not ticked.
  const [ticks, setTicks] = useState<Ticks>({});
  const [pickedMode, setPickedMode] = useState<ConsentMode>();
  const [witness, setWitness] = useState(false);

  // The notice may be in another language than the one asked for, when there is none in that. What
  // follows therefore goes by notice.language and not by this state.
  const notice = selectActiveNoticeVersion(config, language);
  const modes = notice?.allowed_modes ?? [];
  // The picked mode wins if this notice allows it, then 'spoken', then the first one allowed. With
  // ['tap'] and nothing picked the result is 'tap'; with ['spoken', 'signed'] and 'signed' picked
  // it is 'signed'. A pick that another language's notice doesn't allow thus falls away.
  const mode = [pickedMode, 'spoken' as const].find((wanted) => wanted && modes.includes(wanted)) ?? modes[0];
  // Stands after the hooks, which have to run in the same order at each render. A notice that
  // allows no mode can't give a complete record and is treated like a missing one.
  if (!notice || !mode) return <Notice tone="error">{t('consentNoNotice')}</Notice>;

  // Versions whose text doesn't match its digest get no language button, as their text must not be
  // read out.
  const offered = (config?.notice_versions ?? []).filter(verifyNoticeTextSha256).map((version) => version.language);
  // Several versions in one language give one button: ['hi', 'en', 'hi'] becomes ['en', 'hi'].
  const languages = [...new Set(offered)].sort();
  // Optional purposes don't count here; they may stay open when the respondent agrees.
  const complete = allRequiredPurposesGranted(notice, ticks);
  // A refusal grants nothing, whatever is still ticked. The witness is recorded only if this
  // notice allows one, so a tick made under another notice doesn't carry over.
  const decide = (decision: ConsentDecision) =>
    onDecision({
      client_id: makeId(),
      client_draft_id: clientDraftId,
      ...decisionOn(notice, decision, decision === 'granted' ? ticks : noPurpose(notice)),
      mode,
      witness_present: notice.witness_allowed && witness,
    });

  return (
    <View style={sheet.panel}>
      {hasHeading && <Heading>{t('consentHeading')}</Heading>}
      <Text style={[typography.subhead, { color: ui.mutedForeground }]}>{t('consentIntro')}</Text>
      {languages.length > 1 && (
        <View style={sheet.row}>
          {languages.map((code) => {
            const name = LANGUAGE_LABELS.get(code) ?? code.toUpperCase();
            // The language code is the spoken label and the name is the hint, so a test or a
            // screen reader finds the button by its code.
            return (
              <Button
                key={code}
                size="sm"
                kind={code === notice.language ? 'primary' : 'secondary'}
                label={name}
                accessibilityLabel={code}
                accessibilityHint={name}
                onPress={() => {
                  // Mode and witness are left as they are. They describe how the talk is held, and
                  // are checked against the new notice at the next render.
                  setLanguage(code);
                  // Ticks belong to the text that was read out. Kept over a switch, they would
                  // record agreement to a wording that the respondent hasn't been asked about.
                  setTicks({});
                }}
              />
            );
          })}
        </View>
      )}
      <NoticeAndPurposes
        notice={notice}
        granted={ticks}
        onToggle={(code) => setTicks({ ...ticks, [code]: !ticks[code] })}
        onSetAll={setTicks}
      />
      {modes.length > 1 && (
        <>
          <Text style={[typography.subhead, { color: ui.foreground }]}>{t('consentModeLabel')}</Text>
          <View style={sheet.row}>
            {modes.map((allowed) => (
              <Button
                key={allowed}
                size="sm"
                kind={allowed === mode ? 'primary' : 'secondary'}
                label={t(MODE_TEXTS[allowed])}
                onPress={() => setPickedMode(allowed)}
              />
            ))}
          </View>
        </>
      )}
      {notice.witness_allowed && (
        <ConsentCheckboxRow label={t('consentWitnessPresent')} checked={witness} onPress={() => setWitness(!witness)} />
      )}
      <View style={[sheet.decision, { borderTopColor: ui.border }]}>
        <Button
          label={t('consentAgree')}
          disabled={busy || !complete}
          loading={busy}
          onPress={() => decide('granted')}
        />
        <Button kind="secondary" label={t('consentRefuse')} disabled={busy} onPress={() => decide('refused')} />
        {!complete && <Text style={[typography.subhead, { color: ui.mutedForeground }]}>{t('consentAgreeHint')}</Text>}
      </View>
    </View>
  );
}

interface StationConsentPanelProps {
  /**
   * A new project starts over: the notice is fetched again and the ticks are cleared.
   */
  projectId: string;
  /** The browser's request context. */
  csrf?: CsrfContext | undefined;
  /** Null while nothing valid is agreed. */
  onChange: (envelope: ConsentEnvelope | null) => void;
}

/** The browser's variant beside a registration form: there is nothing to press, ticking every required purpose agrees. */
export function StationConsentPanel({ projectId, csrf, onChange }: StationConsentPanelProps) {
  const { ui, typography } = useTheme();
  // One id for as long as the panel is mounted. Each report replaces the one before, so they share
  // the id, unlike the separate decisions of the panel above.
  const [clientId] = useState(randomUUID);
  // Null while loading and also after a failure; the flag below tells the two apart.
  const [notice, setNotice] = useState<NoticeVersion | null>(null);
  const [failed, setFailed] = useState(false);
  const [ticks, setTicks] = useState<Ticks>({});
  // Parents often pass a new function at each render. A stable one keeps the reporting effect from
  // running for that reason alone.
  const report = useStableCallback(onChange);

  // Notice and ticks are cleared before the request, so nothing agreed for the former project is
  // reported for the new one. The context is compared by identity: a caller that makes a new
  // object at each render would start the request again and lose the ticks.
  useEffect(() => {
    // Belongs to this run of the effect. If the project changes from p1 to p2 while p1 is still
    // loading, the late reply finds it false and is ignored.
    let current = true;
    setNotice(null);
    setFailed(false);
    setTicks({});
    // Null stands for failure, so a rejected request and a config without a usable notice end in
    // the same error.
    const show = (found: NoticeVersion | null) => {
      if (!current) return;
      setNotice(found);
      setFailed(found === null);
    };
    // No language is passed on here, so the choice among the notices is left to the selection's
    // own default.
    fetchProjectConsentConfig(projectId, csrf)
      .then((config) => show(selectActiveNoticeVersion(config)))
      .catch(() => show(null));
    return () => {
      current = false;
    };
  }, [projectId, csrf]);

  // Reports null at first and again as soon as a required tick is taken away, which withdraws the
  // earlier agreement. Each change while agreed sends a whole new record with a new time, so the
  // parent should keep the latest one.
  useEffect(() => {
    const agreed = notice && allRequiredPurposesGranted(notice, ticks);
    report(
      agreed
        ? {
            client_id: clientId,
            client_draft_id: null,
            ...decisionOn(notice, 'granted', ticks),
            mode: 'spoken',
            witness_present: false,
          }
        : null,
    );
  }, [notice, ticks, clientId, report]);

  // Has to come before the next line, which would otherwise show nothing after a failure, as the
  // notice is null then too.
  if (failed) return <Notice tone="error">{t('stationConsentNoNotice')}</Notice>;
  // Nothing is drawn while loading, but the effects above have run and the parent has been told
  // null.
  if (!notice) return null;
  return (
    <Card>
      <View style={sheet.panel}>
        <Heading>{t('stationConsentHeading')}</Heading>
        <Text style={[typography.subhead, { color: ui.mutedForeground }]}>{t('stationConsentIntro')}</Text>
        <NoticeAndPurposes
          notice={notice}
          granted={ticks}
          onToggle={(code) => setTicks({ ...ticks, [code]: !ticks[code] })}
          onSetAll={setTicks}
        />
      </View>
    </Card>
  );
}

/**
 * Two or more line breaks in a row part the paragraphs, single ones stay inside. "A\r\n\r\nB\nC"
 * gives "A" and "B\nC", and the second is split into lines when it is drawn.
 */
function paragraphsOf(text: string): string[] {
  const paragraphs = text
    .split(/(?:\r?\n){2,}/)
    .map((paragraph) => paragraph.trim())
    .filter(Boolean);
  // A text of nothing but white space would leave no paragraph, so it is shown as it came.
  return paragraphs.length > 0 ? paragraphs : [text];
}

/** The built-in notice numbers its points in the order of its purposes, so its ticks carry the same numbers. */
const shownPurposes = ({ purposes, bundle_version }: NoticeVersion) =>
  bundle_version
    ? purposes.map((purpose, index) => ({ ...purpose, label: `${index + 1}. ${purpose.label}` }))
    : [...purposes].sort((a, b) => a.code.localeCompare(b.code));

interface NoticeAndPurposesProps {
  notice: NoticeVersion;
  /**
   * Codes that are missing here are drawn as not ticked.
   */
  granted: Ticks;
  onToggle: (code: string) => void;
  /** Without it there is no button for all purposes at once. */
  onSetAll?: ((ticks: Ticks) => void) | undefined;
}

/**
 * Shared by both panels. It keeps no state: the ticks come from the panel around it and changes go
 * back through the two callbacks.
 */
export function NoticeAndPurposes({ notice, granted, onToggle, onSetAll }: NoticeAndPurposesProps) {
  const { ui, typography } = useTheme();
  // A numbered notice keeps the order of its purposes, as sorting would part the numbers from the
  // text. Others are sorted by code, so b, a is shown as a, b.
  const purposes = shownPurposes(notice);
  // The length is tested first because every() is true for an empty list, which would count as
  // fully ticked.
  const all = purposes.length > 0 && purposes.every(({ code }) => granted[code]);
  // Marks the lines of the notice with the notice's language, which may differ from the app's. The
  // headings and buttons around them stay in the app's language.
  const spoken = inLanguage(notice.language);
  // The button for all purposes sets optional ones too. It passes one whole new set: with a ticked
  // and b not, the next press gives { a: true, b: true }, and the one after that sets both to
  // false.
  return (
    <View style={sheet.panel}>
      <View style={[sheet.notice, { borderColor: ui.border, backgroundColor: ui.card }]}>
        {paragraphsOf(notice.text).map((paragraph, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: the paragraphs of one text never move
          <View key={index} style={sheet.paragraph}>
            {paragraph.split(/\r?\n/).map((line, number) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: nor do their lines
              <Text key={number} {...spoken} style={[typography.body, { color: ui.foreground }]}>
                {line}
              </Text>
            ))}
          </View>
        ))}
      </View>
      <View style={sheet.purposesHead}>
        <Heading>{t('consentPurposesHeading')}</Heading>
        {onSetAll && purposes.length > 1 && (
          <Button
            size="sm"
            kind="secondary"
            label={t(all ? 'consentClearAll' : 'consentSelectAll')}
            onPress={() => onSetAll(Object.fromEntries(purposes.map(({ code }) => [code, !all])))}
          />
        )}
      </View>
      {purposes.map(({ code, label, required }) => (
        <ConsentCheckboxRow
          key={code}
          label={label}
          checked={granted[code] === true}
          badge={t(required ? 'stationConsentRequired' : 'stationConsentOptional')}
          required={required}
          onPress={() => onToggle(code)}
        />
      ))}
    </View>
  );
}

interface ConsentCheckboxRowProps {
  label: string;
  checked: boolean;
  /**
   * Drawn beside the label and also spoken with it, as in "Researchers may read it (optional)". An
   * empty one is left out of both.
   */
  badge?: string | undefined;
  required?: boolean | undefined;
  onPress: () => void;
}

/**
 * The whole row is the target and acts as one checkbox, so the box drawn inside needs no press
 * handler of its own.
 */
export function ConsentCheckboxRow({ label, checked, badge, required = false, onPress }: ConsentCheckboxRowProps) {
  const { ui, typography } = useTheme();
  // Being required counts before being ticked: a required purpose keeps the primary colour in both
  // states, an optional one turns from muted to the foreground colour when ticked.
  const badgeColor = required ? ui.primary : checked ? ui.foreground : ui.mutedForeground;
  return (
    <Touchable
      accessibilityRole="checkbox"
      accessibilityLabel={badge ? `${label} (${badge})` : label}
      accessibilityState={{ checked }}
      onPress={onPress}
      style={({ pressed }) => [
        sheet.checkbox,
        { borderColor: checked ? ui.primary : ui.border, backgroundColor: checked ? ui.accent : ui.card },
        pressed && { opacity: 0.88 },
      ]}
    >
      <CheckboxBox checked={checked} />
      <Text style={[typography.body, sheet.grow, { color: ui.foreground, fontWeight: checked ? '600' : '400' }]}>
        {label}
      </Text>
      {badge ? (
        <View style={[sheet.badge, { borderColor: badgeColor }]}>
          <Text style={[typography.caption, { color: badgeColor }]}>{badge}</Text>
        </View>
      ) : null}
    </Touchable>
  );
}

/**
 * May shrink, so that a long heading wraps beside the button in the row of the purposes instead of
 * pushing it away.
 */
function Heading({ children }: { children: ReactNode }) {
  const { ui, typography } = useTheme();
  return (
    <Text {...heading(2)} style={[typography.headline, sheet.shrink, { color: ui.foreground }]}>
      {children}
    </Text>
  );
}

/**
 * The rows wrap, as the names of languages and modes vary in length. In a checkbox row the label
 * takes the free width, which keeps the badges at the end.
 */
const sheet = StyleSheet.create({
  panel: { gap: spacing.sm },
  row: { flexDirection: 'row', flexWrap: 'wrap', gap: spacing.xs },
  notice: { gap: spacing.sm, borderWidth: 1, borderRadius: radius.lg, padding: spacing.md },
  /** The points of a list stay apart. */
  paragraph: { gap: spacing.xxs },
  purposesHead: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignItems: 'center',
    justifyContent: 'space-between',
    gap: spacing.xs,
  },
  checkbox: {
    minHeight: controls.minHeight,
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.sm,
    borderWidth: 1,
    borderRadius: radius.lg,
    paddingHorizontal: spacing.sm,
    paddingVertical: spacing.xs,
  },
  grow: { flex: 1 },
  shrink: { flexShrink: 1 },
  badge: { borderWidth: 1, borderRadius: radius.full, paddingHorizontal: spacing.xs, paddingVertical: 2 },
  decision: { gap: spacing.sm, borderTopWidth: 1, paddingTop: spacing.md },
});
