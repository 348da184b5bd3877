/** The cards of the registration form. */
import { useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { useAppState } from '../app-state/appState';
import { RespondentConsentPanel } from '../interview/consentPanels';
import { Chevron } from '../kit/formKit';
import { Button, ChoiceRow, FieldHint, FieldLabel, SectionLabel } from '../kit/phoneControls';
import { Card, Notice, Separator } from '../kit/phoneLists';
import { Touchable } from '../kit/Touchable';
import { controls, radius, spacing, useTheme } from '../kit/theme';
import { useUiStyles } from '../kit/ui';
import { t } from '../language/i18n';
import { IdentifierFields } from './identifierFields';
import { NativeLocationCapture } from './LocationCapture';
import { SitePickerSheet } from './pickers';
import { AgeEntry, BirthEntry, type FormProps, isFormOff, SexEntry, TextEntry } from './RegisterFields';
import {
  DECEASED_FIELDS,
  IDENTIFIER_FIELDS,
  NOTE_FIELDS,
  PLACE_FIELDS,
  type RegistrationFieldName,
  TEXT_FIELDS,
} from './registrationFields';
import { targetsOf } from './registrationPlaces';
import { type InformantRules, shownIdentifiers } from './registrationState';
import { rowLabel } from './sitePicker';

/**
 * The informant rules are worked out once in RegistrationForm and handed to the cards, so that
 * they agree on which fields the consent covers. If they disagreed, a field could show twice or
 * nowhere.
 */
export interface CardProps extends FormProps {
  informant: InformantRules;
}

/**
 * The first two text fields are taken by position, because DeceasedCard puts the sex entry between
 * them. Reordering TEXT_FIELDS changes which entries end up there.
 */
const [NAME_ENTRY, DEATH_ENTRY, ...OTHER_ENTRIES] = TEXT_FIELDS;
/**
 * Every field that has a card of its own. InformantSection uses this list to find the fields left
 * over for it.
 */
const CARD_FIELDS = [...DECEASED_FIELDS, ...PLACE_FIELDS, ...IDENTIFIER_FIELDS, ...NOTE_FIELDS];

/** A field that the respondent's consent covers stands with the informant, not in its usual card. */
function Entries({ form, informant, names }: CardProps & { names: readonly RegistrationFieldName[] }) {
  // The order on screen is that of TEXT_FIELDS, whatever the order of the names passed in.
  return OTHER_ENTRIES.filter(({ name }) => names.includes(name) && !informant.covered.includes(name)).map((entry) => (
    <TextEntry key={entry.name} form={form} entry={entry} />
  ));
}

/**
 * Offers the projects as a single choice. The choice also decides which sites SiteEntry can offer.
 */
export function ProjectCard({ form }: FormProps) {
  const { places, projectId } = form.state;
  return (
    <Card grouped label={t('chooseProject')}>
      {places.projects.map(({ project_id, project_name }, index) => (
        <View key={project_id}>
          {index > 0 && <Separator choice />}
          <ChoiceRow
            label={project_name}
            selected={project_id === projectId}
            disabled={isFormOff(form)}
            onPress={() => {
              // The target is set anew with the project, so a site of the former project can't
              // stay chosen. A project with one site takes it at once; with none or several the
              // target becomes undefined, and saving stays off until one is picked.
              const targets = targetsOf(places, project_id);
              form.session.choose({ projectId: project_id, target: targets.length === 1 ? targets[0] : undefined });
            }}
          />
        </View>
      ))}
    </Card>
  );
}

/**
 * The name and death entries are guarded because taking them by position doesn't prove to the
 * compiler that they exist. BirthEntry stands before AgeEntry, which depends on the birth mode
 * chosen there.
 */
export function DeceasedCard({ form, informant }: CardProps) {
  return (
    <Card label={t('registerSectionDeceased')}>
      {NAME_ENTRY && <TextEntry form={form} entry={NAME_ENTRY} />}
      <SexEntry form={form} />
      {DEATH_ENTRY && <TextEntry form={form} entry={DEATH_ENTRY} />}
      <BirthEntry form={form} />
      <AgeEntry form={form} />
      <Entries form={form} informant={informant} names={DECEASED_FIELDS} />
    </Card>
  );
}

/**
 * Joins the site, the place fields and the captured location. The location goes through
 * session.edit like the typed fields, while the site goes through session.choose.
 */
export function PlaceCard({ form, informant }: CardProps) {
  const { location } = form.state;
  return (
    <Card label={t('registerSectionPlace')}>
      <SiteEntry form={form} />
      <Entries form={form} informant={informant} names={PLACE_FIELDS} />
      <NativeLocationCapture
        value={location}
        watching={form.isInFront}
        disabled={isFormOff(form)}
        onChange={(next) => form.session.edit({ location: next })}
      />
    </Card>
  );
}

/**
 * The site can be picked only in a new registration. In the other modes its label is shown as
 * plain text, and the button that would open the picker is left out.
 */
function SiteEntry({ form }: FormProps) {
  const { places, projectId, target } = form.state;
  const styles = useUiStyles();
  const [isOpen, setOpen] = useState(false);
  const targets = targetsOf(places, projectId);
  const label = t('chooseSite');
  // Trail and name stay undefined until a target is chosen; the button then says so both on screen
  // and when read out.
  const trail = target && places.chainOf(target);
  const name = target && rowLabel(target);
  const isFixed = form.session.mode !== 'new';
  // Explains an empty list of sites: with several projects and none chosen the user is sent to the
  // project first, otherwise there are no sites to offer.
  const missing = places.projects.length > 1 && !projectId ? 'chooseProject' : 'noSites';
  return (
    <View style={{ gap: spacing.xxs }}>
      <FieldLabel label={label} />
      {isFixed && target && <Text style={styles.muted}>{target.label}</Text>}
      {!isFixed && targets.length === 0 && <Text style={styles.muted}>{t(missing)}</Text>}
      {!isFixed && targets.length > 0 && (
        <SiteButton
          label={`${label}: ${name ? [name, trail].filter(Boolean).join(', ') : t('siteUnitNotChosen')}`}
          name={name}
          trail={trail}
          disabled={isFormOff(form)}
          onPress={() => setOpen(true)}
        />
      )}
      <SitePickerSheet
        siteNote
        visible={isOpen}
        targets={targets}
        selectedKey={target?.key}
        chainOf={places.chainOf}
        onPick={(picked) => {
          // Stores the choice before the sheet closes. Closing the sheet without a pick leaves the
          // earlier target in place.
          form.session.choose({ target: picked });
          setOpen(false);
        }}
        onClose={() => setOpen(false)}
      />
    </View>
  );
}

/**
 * The label is only read out and already holds the name and the trail; the other two are what the
 * eye sees.
 */
interface SiteButtonProps {
  label: string;
  name: string | undefined;
  trail: string | undefined;
  disabled: boolean;
  onPress: () => void;
}

/**
 * Looks like an input but opens a sheet. The disabled state is given twice: once to stop presses,
 * once for screen readers.
 */
function SiteButton({ label, name, trail, disabled, onPress }: SiteButtonProps) {
  const { ui, typography } = useTheme();
  return (
    <Touchable
      accessibilityLabel={label}
      accessibilityState={{ disabled }}
      disabled={disabled}
      onPress={onPress}
      style={({ pressed }) => [sheet.site, { borderColor: ui.border }, pressed && { backgroundColor: ui.muted }]}
    >
      <View style={sheet.grow}>
        <Text style={[typography.body, { color: name ? ui.foreground : ui.mutedForeground }]}>
          {name ?? t('siteUnitNotChosen')}
        </Text>
        {trail ? <Text style={[typography.caption, { color: ui.mutedForeground }]}>{trail}</Text> : null}
      </View>
      <Chevron color={ui.mutedForeground} />
    </Touchable>
  );
}

export function IdentifiersCard({ form, informant }: CardProps) {
  const { fields, identifierErrors } = form.state;
  const types = shownIdentifiers(form.state, form.session.mode);
  // Leaves out the card only when it would be empty: no identifier types to show, and every
  // identifier field moved to the informant by the consent.
  if (types.length === 0 && IDENTIFIER_FIELDS.every((name) => informant.covered.includes(name))) return null;
  return (
    <Card label={t('registerSectionIdentifiers')}>
      <Entries form={form} informant={informant} names={IDENTIFIER_FIELDS} />
      <IdentifierFields
        edge
        title={false}
        types={types}
        values={fields.identifiers ?? {}}
        errors={identifierErrors}
        disabled={isFormOff(form)}
        onChange={(code, value) => {
          // Starts from the session's view at the time of the change, not from the values of this
          // render. Two changes before the next render would otherwise build on the same old
          // object, and the second would undo the first.
          const { fields: now, identifierErrors: errors } = form.session.view();
          // Drops the error of the changed identifier and keeps the rest: with errors on A and B,
          // typing in A leaves only the one on B.
          const { [code]: _answered, ...others } = errors;
          form.session.edit({
            fields: { ...now, identifiers: { ...now.identifiers, [code]: value } },
            identifierErrors: others,
          });
        }}
      />
    </Card>
  );
}

export function NotesCard(props: CardProps) {
  // All note fields may have moved to the informant section, which would leave a card with a
  // heading and nothing in it.
  if (NOTE_FIELDS.every((name) => props.informant.covered.includes(name))) return null;
  return (
    <Card label={t('registerSectionNotes')}>
      <Entries {...props} names={NOTE_FIELDS} />
    </Card>
  );
}

/** The respondent's decision, and what may be written down of the informant after it. */
export function InformantSection({ form, informant }: CardProps) {
  const { state, session } = form;
  const { consent, readOnly } = state;
  const { covered, canAsk, isOpen, consentNeeded } = informant;
  const isServer = session.mode === 'server';
  // Asks only while no decision is recorded and the form can be changed. In server mode the rules
  // must also say that a consent is needed.
  const isAsked = !consent && canAsk && !readOnly && (!isServer || consentNeeded);
  // The hint explains why the informant's fields are closed when consent can't be asked for. It
  // doesn't appear in server mode.
  const lacksNotice = !canAsk && !isServer && !isOpen;
  // A covered field appears here once the section is open, even if it usually belongs to another
  // card. An uncovered one appears only if no other card has it. Together with the filter in
  // Entries this keeps a field from showing in two places.
  const entries = OTHER_ENTRIES.filter(({ name }) => (covered.includes(name) ? isOpen : !CARD_FIELDS.includes(name)));
  const hint = lacksNotice && <FieldHint>{t('consentInformantNoNotice')}</FieldHint>;
  // With no panel and no entries a card would be empty, so at most the hint is shown under a plain
  // heading. Without a hint, nothing is drawn.
  if (!consent && !isAsked && entries.length === 0) {
    return (
      hint && (
        <View style={{ gap: spacing.xs }}>
          <SectionLabel>{t('registerSectionInformant')}</SectionLabel>
          <View style={sheet.hint}>{hint}</View>
        </View>
      )
    );
  }
  return (
    <Card label={t('registerSectionInformant')}>
      {consent && <ConsentRecorded form={form} />}
      {isAsked && <ConsentPanel form={form} />}
      {hint}
      {!isOpen && !consent && canAsk && <Notice>{t('consentInformantClosed')}</Notice>}
      {entries.map((entry) => (
        <TextEntry key={entry.name} form={form} entry={entry} />
      ))}
    </Card>
  );
}

/**
 * Can speak of a granted consent without looking, since RegistrationForm shows the refusal screen
 * before any card for a refused one. Changing clears the decision, so the panel can ask again; a
 * read-only form offers no change.
 */
function ConsentRecorded({ form }: FormProps) {
  const change = (
    <Button
      size="sm"
      kind="secondary"
      label={t('consentChange')}
      disabled={form.state.saving}
      onPress={() => form.session.choose({ consent: undefined })}
    />
  );
  return <Notice action={form.state.readOnly ? undefined : change}>{t('consentRecordedGranted')}</Notice>;
}

/**
 * Passes the decision on as it comes, granted or refused. Once a refusal is in the state,
 * RegistrationForm swaps the whole form for the refusal screen.
 */
function ConsentPanel({ form }: FormProps) {
  const { uiLocale } = useAppState();
  return (
    <RespondentConsentPanel
      config={form.state.consentConfig}
      language={uiLocale}
      clientDraftId={null}
      busy={form.state.saving}
      onDecision={(envelope) => void form.actions.recordConsent(envelope)}
    />
  );
}

/**
 * The site button has a minimum height, not a set one, so that it can grow when the trail stands
 * under the name.
 */
const sheet = StyleSheet.create({
  grow: { flex: 1 },
  hint: { paddingHorizontal: spacing.md },
  site: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.xs,
    minHeight: controls.minHeight,
    borderWidth: 1,
    borderRadius: radius.lg,
    paddingHorizontal: spacing.md,
    paddingVertical: spacing.xs,
  },
});
