/** The cards of the registration form. */
import { useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { useAppState } from '../../app-state/appState';
import { RespondentConsentPanel } from '../../interview/consent/consentPanels';
import { Chevron } from '../../kit/desk/formKit';
import { Button, ChoiceRow, FieldHint, FieldLabel, SectionLabel } from '../../kit/phone/phoneControls';
import { Card, Notice, SeparatedRows } from '../../kit/phone/phoneLists';
import { useUiStyles } from '../../kit/phone/ui';
import { displayProjectName } from '../../kit/projectName';
import { Touchable } from '../../kit/Touchable';
import { controls, radius, spacing, useTheme } from '../../kit/theme/theme';
import { t } from '../../language/i18n';
import { TrainingNotice } from '../../shell/entryCards';
import { IdentifierFields, type IdentifierFieldsProps } from '../fields/identifierFields';
import { NativeLocationCapture } from '../fields/LocationCapture';
import { ProjectLine, SitePickerSheet } from '../fields/pickers';
import { rowLabel } from '../fields/sitePicker';
import { AgeEntry, BirthEntry, type FormProps, SexEntry, TextEntry } from './RegisterFields';
import {
  DECEASED_FIELDS,
  IDENTIFIER_FIELDS,
  NOTE_FIELDS,
  PLACE_FIELDS,
  type RegistrationFieldName,
  TEXT_FIELDS,
} from './registrationFields';
import { placeToChoose, targetsOf } from './registrationPlaces';
import { shownIdentifiers } from './registrationState';
import { useFormOff, usePiece } from './useRegistration';

const [NAME_ENTRY, DEATH_ENTRY, ...OTHER_ENTRIES] = TEXT_FIELDS;
const CARD_FIELDS = [...DECEASED_FIELDS, ...PLACE_FIELDS, ...IDENTIFIER_FIELDS, ...NOTE_FIELDS];

/** A field that the respondent's consent covers stands with the informant, not in its usual card. */
export function Entries({ form, names }: FormProps & { names: readonly RegistrationFieldName[] }) {
  const { covered } = usePiece(form, (state) => state.informant);
  return OTHER_ENTRIES.filter(({ name }) => names.includes(name) && !covered.includes(name)).map((entry) => (
    <TextEntry key={entry.name} form={form} entry={entry} />
  ));
}

/** Says where the death will be counted, or that it will not be. */
export function ProjectNote({ form }: FormProps) {
  const { projects, practising } = usePiece(form, (state) => state.places);
  const projectId = usePiece(form, (state) => state.projectId);
  if (practising) return <TrainingNotice />;
  if (form.session.mode === 'new' && projects.length > 1) return null; // the card below names it
  const name = projects.find(({ project_id }) => project_id === projectId)?.project_name;
  return name ? <ProjectLine project={projectId} name={displayProjectName(name)} /> : null;
}

export function ProjectCard({ form }: FormProps) {
  const places = usePiece(form, (state) => state.places);
  const projectId = usePiece(form, (state) => state.projectId);
  const isOff = useFormOff(form);
  return (
    <Card grouped label={t('chooseProject')}>
      <SeparatedRows choice>
        {places.projects.map(({ project_id, project_name }) => (
          <ChoiceRow
            key={project_id}
            label={project_name}
            selected={project_id === projectId}
            disabled={isOff}
            onPress={() => {
              const targets = targetsOf(places, project_id);
              form.session.choose({ projectId: project_id, target: targets.length === 1 ? targets[0] : undefined });
            }}
          />
        ))}
      </SeparatedRows>
    </Card>
  );
}

export const DeceasedCard = ({ form }: FormProps) => (
  <Card label={t('registerSectionDeceased')}>
    {NAME_ENTRY && <TextEntry form={form} entry={NAME_ENTRY} />}
    <SexEntry form={form} />
    {DEATH_ENTRY && <TextEntry form={form} entry={DEATH_ENTRY} />}
    <BirthEntry form={form} />
    <AgeEntry form={form} />
    <Entries form={form} names={DECEASED_FIELDS} />
  </Card>
);

export const PlaceCard = ({ form, isInFront }: FormProps & { isInFront: boolean }) => (
  <Card label={t('registerSectionPlace')}>
    <SiteEntry form={form} />
    <Entries form={form} names={PLACE_FIELDS} />
    <NativeLocationCapture
      value={usePiece(form, (state) => state.location)}
      watching={isInFront}
      disabled={useFormOff(form)}
      onChange={(location) => form.session.edit({ location })}
    />
  </Card>
);

export function SiteEntry({ form }: FormProps) {
  const places = usePiece(form, (state) => state.places);
  const projectId = usePiece(form, (state) => state.projectId);
  const target = usePiece(form, (state) => state.target);
  const missing = usePiece(form, placeToChoose);
  const isOff = useFormOff(form);
  const styles = useUiStyles();
  const [isOpen, setOpen] = useState(false);
  const targets = targetsOf(places, projectId);
  const label = t('chooseSite');
  const trail = target && places.chainOf(target);
  const name = target && rowLabel(target);
  const isFixed = form.session.mode !== 'new';
  return (
    <View style={{ gap: spacing.xxs }}>
      <FieldLabel label={label} required={!isFixed} />
      {isFixed && target && <Text style={styles.muted}>{target.label}</Text>}
      {!isFixed && targets.length === 0 && <Text style={styles.muted}>{t(missing)}</Text>}
      {!isFixed && missing === 'noSites' && (
        <Button size="sm" kind="secondary" label={t('refresh')} onPress={() => void form.session.load()} />
      )}
      {!isFixed && targets.length > 0 && (
        <SiteButton
          label={`${label}: ${name ? [name, trail].filter(Boolean).join(', ') : t('siteUnitNotChosen')}`}
          name={name}
          trail={trail}
          disabled={isOff}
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
          form.session.choose({ target: picked });
          setOpen(false);
        }}
        onClose={() => setOpen(false)}
      />
    </View>
  );
}

interface SiteButtonProps {
  label: string;
  name: string | undefined;
  trail: string | undefined;
  disabled: boolean;
  onPress: () => void;
}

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

type IdentifiersCardProps = FormProps & Pick<IdentifierFieldsProps, 'warnings' | 'onContinue' | 'onEdit'>;

export const IdentifiersCard = ({ form, ...warned }: IdentifiersCardProps) => {
  const { session } = form;
  const known = usePiece(form, (state) => state.identifierTypes);
  const isEditable = usePiece(form, (state) => state.identifiersEditable);
  const values = usePiece(form, (state) => state.fields.identifiers);
  const errors = usePiece(form, (state) => state.identifierErrors);
  const { covered } = usePiece(form, (state) => state.informant);
  const isOff = useFormOff(form);
  const types = shownIdentifiers({ identifierTypes: known, identifiersEditable: isEditable }, session.mode);
  if (types.length === 0 && IDENTIFIER_FIELDS.every((name) => covered.includes(name))) return null;
  return (
    <Card label={t('registerSectionIdentifiers')}>
      <Entries form={form} names={IDENTIFIER_FIELDS} />
      <IdentifierFields
        {...warned}
        edge
        title={false}
        types={types}
        values={values ?? {}}
        errors={errors}
        disabled={isOff}
        onChange={(code, value) => {
          const { fields, identifierErrors } = session.view();
          const { [code]: _answered, ...others } = identifierErrors;
          session.edit({
            fields: { ...fields, identifiers: { ...fields.identifiers, [code]: value } },
            identifierErrors: others,
          });
        }}
      />
    </Card>
  );
};

export const NotesCard = ({ form }: FormProps) => {
  const { covered } = usePiece(form, (state) => state.informant);
  if (NOTE_FIELDS.every((name) => covered.includes(name))) return null;
  return (
    <Card label={t('registerSectionNotes')}>
      <Entries form={form} names={NOTE_FIELDS} />
    </Card>
  );
};

/** The respondent's decision, and what may be written down of the informant after it. */
export const InformantSection = ({ form }: FormProps) => {
  const { session } = form;
  const consent = usePiece(form, (state) => state.consent);
  const readOnly = usePiece(form, (state) => state.readOnly);
  const { covered, canAsk, isOpen, consentNeeded } = usePiece(form, (state) => state.informant);
  const isServer = session.mode === 'server';
  const isAsked = !consent && canAsk && !readOnly && (!isServer || consentNeeded);
  const lacksNotice = !canAsk && (isServer ? consentNeeded : !isOpen);
  const entries = OTHER_ENTRIES.filter(({ name }) => (covered.includes(name) ? isOpen : !CARD_FIELDS.includes(name)));
  const hint = lacksNotice && <FieldHint>{t('consentInformantNoNotice')}</FieldHint>;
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
};

function ConsentRecorded({ form }: FormProps) {
  const { ui } = useTheme();
  const readOnly = usePiece(form, (state) => state.readOnly);
  const change = (
    <Button
      size="sm"
      kind="secondary"
      style={[sheet.change, { backgroundColor: ui.card }]}
      label={t('consentChange')}
      disabled={useFormOff(form)}
      onPress={() => form.session.choose({ consent: undefined })}
    />
  );
  return <Notice action={readOnly ? undefined : change}>{t('consentRecordedGranted')}</Notice>;
}

function ConsentPanel({ form }: FormProps) {
  const { uiLocale } = useAppState();
  return (
    <RespondentConsentPanel
      config={usePiece(form, (state) => state.consentConfig)}
      language={uiLocale}
      clientDraftId={null}
      busy={useFormOff(form)}
      onDecision={(envelope) => void form.actions.recordConsent(envelope)}
    />
  );
}

const sheet = StyleSheet.create({
  change: { alignSelf: 'flex-start' },
  grow: { flex: 1 },
  hint: { paddingHorizontal: spacing.md },
  site: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.xs,
    minHeight: controls.minTouchTarget,
    borderWidth: 2,
    borderRadius: radius.lg,
    paddingHorizontal: spacing.sm,
    paddingVertical: spacing.xs,
  },
});
