/** Every control in its states, with the app's own texts, to be looked at in each theme, text size and language. */
import { useState } from 'react';
import { Text, View } from 'react-native';
import { ConfirmDialog } from '../kit/ConfirmDialog';
import { BulletItem, Checkbox, MenuChoiceRow, RemovableChip } from '../kit/choices';
import { Icon, icons, sectionIcon } from '../kit/icons';
import { OutdatedBrowserNotice } from '../kit/OutdatedBrowserNotice';
import {
  Button,
  ChoiceRow,
  FieldHint,
  FieldLabel,
  PasswordInput,
  SectionLabel,
  SegmentedControl,
  TextField,
  TextLink,
  ThemedSwitch,
} from '../kit/phone/phoneControls';
import { Card, DetailsChip, ListRow, Notice, Separator } from '../kit/phone/phoneLists';
import { Row, Screen, useUiStyles } from '../kit/phone/ui';
import type { UiTextSize, UiTheme } from '../kit/theme/displayPreferences';
import { useTheme } from '../kit/theme/theme';
import { t } from '../language/i18n';
import { DeskFormGallery } from './DeskFormGallery';

/**
 * Puts the sections on one screen and holds only the state of the dialogs; each section with
 * choices keeps its own. The footer button opens the plain dialog, and the enabled delete button
 * in Buttons opens the destructive one through onDelete. Confirming and cancelling do the same
 * thing here: they set the state back to null, and nothing is reopened or deleted.
 */
export function Gallery() {
  // One value for both dialogs, so they can never be open together, and null means that neither
  // is. In the destructive dialog confirmDisabled is fixed: typing the word into its field does
  // not enable the button, so it is left by cancelling.
  const [asking, setAsking] = useState<'plain' | 'danger' | null>(null);
  return (
    <Screen
      title={t('appName')}
      headerAction={<OutdatedBrowserNotice />}
      footer={<Button label={t('registerSaveStart')} onPress={() => setAsking('plain')} />}
    >
      <Display />
      <Buttons onDelete={() => setAsking('danger')} />
      <Fields />
      <Choices />
      <Lists />
      <Notices />
      <Pictures />
      <DeskFormGallery />
      {asking === 'plain' && (
        <ConfirmDialog
          title={t('reopenTitle')}
          message={t('reopenMessage')}
          confirmLabel={t('actionReopen')}
          onConfirm={() => setAsking(null)}
          onCancel={() => setAsking(null)}
        />
      )}
      {asking === 'danger' && (
        <ConfirmDialog
          destructive
          confirmDisabled
          title={t('profileDeleteTitle')}
          message={t('profileDeleteBody')}
          confirmLabel={t('profileDeleteConfirm')}
          onConfirm={() => setAsking(null)}
          onCancel={() => setAsking(null)}
        >
          <TextField onCard accessibilityLabel={t('profileDeleteWord')} placeholder={t('profileDeleteWord')} />
        </ConfirmDialog>
      )}
    </Screen>
  );
}

/**
 * Unlike the samples in the other sections, these controls work on the app's own display settings:
 * each change goes to a setter of the theme. That is how the rest of the gallery can be seen in
 * another theme, text size or contrast without leaving it. The setters' results are dropped with
 * void, so this component waits for none of them. The wrapper of 200 points gives the compact
 * control a fixed width at the end of its row.
 */
function Display() {
  // No copy is kept in local state; the controls show what the theme reports. The first one
  // compares with the preference, which can be 'system', and not with the light or dark look that
  // results from it.
  const theme = useTheme();
  return (
    <Card grouped label={t('settingsDisplay')} footer={t('textSizeNote')}>
      <ListRow
        label={t('appearance')}
        trailing={
          <View style={{ width: 200 }}>
            <SegmentedControl<UiTheme>
              compact
              accessibilityLabel={t('appearance')}
              options={[
                { value: 'system', label: t('themeSystemShort') },
                { value: 'light', label: t('themeLight') },
                { value: 'dark', label: t('themeDark') },
              ]}
              value={theme.preference}
              onChange={(value) => void theme.setPreference(value)}
            />
          </View>
        }
      />
      <Separator />
      <View style={{ padding: 16, gap: 8 }}>
        <FieldLabel label={t('textSize')} />
        <SegmentedControl<UiTextSize>
          accessibilityLabel={t('textSize')}
          options={[
            { value: 'small', label: t('textSizeSmall') },
            { value: 'medium', label: t('textSizeMedium') },
            { value: 'large', label: t('textSizeLarge') },
          ]}
          value={theme.textSize}
          onChange={(value) => void theme.setTextSize(value)}
        />
      </View>
      <Separator />
      <ListRow
        label={t('highContrast')}
        secondary={t('highContrastNote')}
        trailing={
          <ThemedSwitch
            accessibilityLabel={t('highContrast')}
            value={theme.highContrast}
            onValueChange={(on) => void theme.setHighContrast(on)}
          />
        }
      />
    </Card>
  );
}

/**
 * Shows kinds, sizes and states row by row: enabled, disabled, loading and small, then text links.
 * The enabled delete button alone has an effect, and it comes from outside because the dialog it
 * opens belongs to Gallery. Disabled and loading buttons are given no handler at all, while the
 * disabled link is given one that does nothing.
 */
function Buttons({ onDelete }: { onDelete: () => void }) {
  // Lets the enabled samples be pressed without any effect.
  const press = () => {};
  return (
    <Card>
      <Row>
        <Button label={t('actionStart')} onPress={press} />
        <Button kind="secondary" label={t('cancel')} onPress={press} />
        <Button kind="danger" label={t('profileDelete')} onPress={onDelete} />
        <Button variant="ghost" label={t('viewDetails')} onPress={press} />
      </Row>
      <Row>
        <Button disabled label={t('actionStart')} />
        <Button disabled kind="secondary" label={t('cancel')} />
        <Button disabled kind="danger" label={t('profileDelete')} />
      </Row>
      <Row>
        <Button loading label={t('sendNow')} />
        <Button loading kind="secondary" label={t('sendNow')} />
        <Button size="sm" label={t('applyFilters')} onPress={press} />
        <Button size="sm" kind="secondary" label={t('edit')} onPress={press} />
      </Row>
      <Row>
        <TextLink label={t('welcomeOtherWays')} onPress={press} />
        <TextLink size="sm" label={t('viewCase')} onPress={press} />
        <TextLink tone="destructive" label={t('locationClear')} onPress={press} />
        <TextLink disabled label={t('demoTryAgain')} onPress={press} />
      </Row>
    </Card>
  );
}

/**
 * The fields are uncontrolled: defaultValue fills them once and what is typed is not read here.
 * The phone number shows a fixed error state: "98" has 2 digits where the message asks for 10, and
 * the message stays even after ten digits are typed. The country code is a text beside the field,
 * so it is not part of the field's value. The first field lies directly on the screen and the
 * later ones in a card, which is why only those have onCard.
 */
function Fields() {
  // The row with the country code and the error line are put together by hand from these shared
  // styles, since they are plain views and texts.
  const styles = useUiStyles();
  return (
    <>
      <FieldLabel required label={t('fieldDeceasedName')} />
      <TextField accessibilityLabel={t('fieldDeceasedName')} placeholder={t('fieldDeceasedName')} />
      <Card>
        <FieldLabel label={t('fieldVillageWard')} />
        <TextField onCard accessibilityLabel={t('fieldVillageWard')} defaultValue="Rampur" />
        <FieldLabel required label={t('fieldPhoneNumber')} />
        <View style={styles.phoneInputRow}>
          <Text style={styles.phonePrefix}>+91</Text>
          <TextField
            onCard
            invalid
            accessibilityLabel={t('fieldPhoneNumber')}
            defaultValue="98"
            style={styles.phoneInput}
          />
        </View>
        <Text style={styles.error}>{t('idErrLengthExact', { label: t('fieldPhoneNumber'), min: 10 })}</Text>
        <FieldLabel label={t('demoConfirmPassword')} />
        <PasswordInput onCard accessibilityLabel={t('demoConfirmPassword')} defaultValue="two small words" />
        <FieldHint>{t('demoPasswordHint')}</FieldHint>
      </Card>
    </>
  );
}

/**
 * Radio rows, checkboxes, language rows and removable chips, some of them tied together by shared
 * state. A separator stands before each radio row except the first, so three rows get two between
 * them, and the extra rows below bring their own. The unknown sex and the two language rows have
 * handlers that do nothing: their selection is fixed, with English always the selected one.
 */
function Choices() {
  // A translation key that is also compared with each row's key, so exactly one of the three rows
  // is selected at a time.
  const [sex, setSex] = useState('sexFemale');
  // Shared by three controls. At the start it is true: the language row and the first checkbox are
  // ticked and the second, which shows the opposite, is not. Ticking the second calls
  // setAgreed(false), and the other two lose their tick. The disabled checkbox is ticked
  // regardless of this value.
  const [agreed, setAgreed] = useState(true);
  // Translation keys that serve as list keys too, so each may occur only once. Removing a chip
  // filters its key out: without 'filterLast30Days' the other two remain in their order. A removed
  // chip comes back only when the section is mounted anew, and with an empty array the row simply
  // has no chips.
  const [chips, setChips] = useState(['filterMine', 'filterLast30Days', 'remarksHelp']);
  return (
    <>
      <Card grouped label={t('fieldSex')}>
        {['sexFemale', 'sexMale', 'sexUndetermined'].map((key, index) => (
          <View key={key}>
            {index > 0 && <Separator choice />}
            <ChoiceRow label={t(key)} selected={sex === key} onPress={() => setSex(key)} />
          </View>
        ))}
        <Separator choice />
        <ChoiceRow disabled label={t('sexUnknown')} selected={false} onPress={() => {}} />
        <Separator choice />
        <ChoiceRow
          role="checkbox"
          label={t('chooseLanguageTitle')}
          secondaryLabel="अपनी भाषा चुनें"
          secondaryLanguage="hi-IN"
          selected={agreed}
          onPress={() => setAgreed(!agreed)}
        />
      </Card>
      <Card>
        <Checkbox checked={agreed} onChange={setAgreed} label={t('demoAccept')} />
        <Checkbox checked={!agreed} onChange={(next) => setAgreed(!next)} label={t('followUpDeathsOnly')} />
        <Checkbox disabled checked onChange={setAgreed} label={t('settingsSetByProject')} />
        <View accessibilityRole="radiogroup" accessibilityLabel={t('settingsLanguage')}>
          <MenuChoiceRow label="English" language="en-IN" selected onPress={() => {}} />
          <MenuChoiceRow
            label="हिन्दी"
            language="hi-IN"
            detail={t('uiLanguageMachineTranslated')}
            selected={false}
            onPress={() => {}}
          />
        </View>
        <Row>
          {chips.map((key) => (
            <RemovableChip
              key={key}
              label={t(key)}
              removeLabel={`${t('locationClear')}: ${t(key)}`}
              onRemove={() => setChips(chips.filter((chip) => chip !== key))}
            />
          ))}
        </Row>
        <BulletItem>{t('enrolServerHint')}</BulletItem>
        <BulletItem muted>{t('enrolStandaloneHint')}</BulletItem>
      </Card>
    </>
  );
}

/**
 * Two cards of rows. In the first only the top row has an icon, so plain separators are used; in
 * the second every row has one, and the separators there are the icon kind. The names, counts and
 * the case number are fixed samples, passed as strings even where they are numbers, as "128" with
 * numeric. The last two rows set action to true and to false, so that the two can be compared.
 */
function Lists() {
  // Does nothing when pressed. Some rows are left without it on purpose of comparison: the refused
  // case, the coded cases and the case number have no handler, so both sorts of row are seen
  // together.
  const open = () => {};
  return (
    <>
      <Card grouped label={t('worklistTitle')} footer={t('syncedToday', { time: '9:05' })}>
        <ListRow
          tile
          emphasis
          icon={icons.interviews}
          label="Kamla Devi"
          secondary={t('state_scheduled')}
          onPress={open}
        />
        <Separator />
        <ListRow tone="attention" label="Ram Prasad" secondary={t('state_not_reachable')} onPress={open} />
        <Separator />
        <ListRow label="Sunil Kumar" secondary={t('refusalNotAccepted', { reason: '…' })} secondaryTone="destructive" />
      </Card>
      <Card grouped chevronSlot>
        <ListRow icon={icons.sync} label={t('tabSync')} value="3" badge onPress={open} />
        <Separator icon />
        <ListRow icon={icons.language} label={t('appLanguage')} value="हिन्दी" onPress={open} />
        <Separator icon />
        <ListRow icon={icons.codedCases} label={t('myCodedCases')} value="128" numeric />
        <Separator icon />
        <ListRow icon={icons.info} label={t('caseIdentifier')} value="MP-2026-004-00017-B" mono />
        <Separator icon />
        <ListRow disabled icon={icons.lock} label={t('settingsSecurity')} onPress={open} />
        <Separator icon />
        <ListRow action icon={icons.register} label={t('registerDeath')} onPress={open} />
        <Separator icon />
        <ListRow action={false} tone="destructive" icon={icons.signOut} label={t('profileDelete')} onPress={open} />
      </Card>
    </>
  );
}

/**
 * One notice for each tone used here, the first with the default tone. Only the warning carries an
 * action, a link that does nothing, so a notice can be compared with and without one.
 */
function Notices() {
  return (
    <>
      <Notice>{t('locationHelp')}</Notice>
      <Notice tone="warning" action={<TextLink label={t('demoTryAgain')} onPress={() => {}} />}>
        {t('offlineNotice')}
      </Notice>
      <Notice tone="error">{t('registerSaveFailed')}</Notice>
      <Notice tone="success">{t('idSaved')}</Notice>
      <DetailsChip code="E-4711" />
    </>
  );
}

/**
 * These names are not given to Icon directly but go through sectionIcon first, so this list also
 * shows what that lookup yields. Each name is a list key as well and must not be repeated.
 */
const SECTIONS = [
  'fa-brain',
  'fa-female',
  'fa-allergies',
  'fa-info-circle',
  'fa-history',
  'fa-lungs',
  'fa-baby',
  'fa-user',
  'fa-first-aid',
  'fa-hospital-alt',
  'fa-thermometer',
  'fa-file-medical-alt',
  'fa-capsules',
  'fa-baby-carriage',
  'fa-users',
  'fa-folder-open',
];

/**
 * Repeats one text in seven type styles, so that only size and weight vary between the lines. The
 * list is declared as const because its entries index typography and must keep their literal
 * types. Below it, a new entry in icons appears by itself, as the object is walked through,
 * whereas a new section name has to be added to SECTIONS. The two groups share a row and are told
 * apart by colour: primary for the first, foreground for the second.
 */
function Pictures() {
  const { ui, typography } = useTheme();
  return (
    <Card>
      {(['largeTitle', 'title', 'heading', 'headline', 'body', 'subhead', 'caption'] as const).map((style) => (
        <Text key={style} style={[typography[style], { color: ui.foreground }]}>
          {t('registrationsTitle')}
        </Text>
      ))}
      <SectionLabel>{t('registerSectionPlace')}</SectionLabel>
      <Row>
        {Object.entries(icons).map(([name, icon]) => (
          <Icon key={name} name={icon} size={28} color={ui.primary} />
        ))}
        {SECTIONS.map((name) => (
          <Icon key={name} name={sectionIcon(name)} size={28} color={ui.foreground} />
        ))}
      </Row>
    </Card>
  );
}
