/** The denser controls of desk forms in their states. */
import { useState } from 'react';
import { View } from 'react-native';
import {
  Alert,
  Badge,
  Body,
  Button,
  Card,
  CardDescription,
  CardHeader,
  CardTitle,
  Chevron,
  Chip,
  chartFor,
  FieldError,
  FieldHint,
  FieldWarning,
  FoldButton,
  Input,
  Label,
  RadioGroup,
  RadioRow,
  ReportBox,
  Separator,
  Textarea,
  useLayout,
  useUi,
} from '../kit/desk/formKit';
import { MenuSelect } from '../kit/desk/MenuSelect';
import { t } from '../language/i18n';

/**
 * Counts down from 2026 to 1906, both included: index 0 gives 2026 and index 120 gives 2026 - 120
 * = 1906. The numbers become strings because the selected year is kept as a string and each entry
 * serves as both value and label.
 */
const YEARS = Array.from({ length: 121 }, (_, index) => String(2026 - index));

/**
 * Returns a card and not a whole screen, as Gallery places it among its own sections. Only the
 * year, the sex and the fold react to the user through state held here. The text fields keep their
 * own contents, starting from defaultValue or a placeholder, while chips and buttons have fixed
 * states and no handler. The invalid field therefore keeps its error text whatever is typed into
 * it.
 */
export function DeskFormGallery() {
  // Renamed because t is already the translation function in this module. The value is needed
  // further down, where chartFor derives the colours of the swatches from it.
  const { t: ui } = useUi();
  const layout = useLayout();
  // Has to be one of YEARS for the menu to have a matching entry; 1977 is at index 2026 - 1977 =
  // 49.
  const [year, setYear] = useState('1977');
  // Holds the translation key and not the translated text, so the same string finds the label and
  // marks the selected row, whatever the language.
  const [sex, setSex] = useState('sexFemale');
  // Starts open so that the report box is seen without a press. The button, its chevron and the
  // box all follow this one flag.
  const [open, setOpen] = useState(true);
  return (
    <Card>
      <CardHeader>
        <CardTitle>{t('dorisDirectConfirmCause')}</CardTitle>
        <CardDescription>{t('enrolHint')}</CardDescription>
      </CardHeader>
      <View style={layout.row}>
        <Badge>{t('caseStatus_in_coding')}</Badge>
        <Badge variant="default">{t('caseStatus_coded')}</Badge>
        <Badge variant="destructive">{t('caseStatus_refused')}</Badge>
        <Badge variant="outline" mono>
          CA40.Z
        </Badge>
      </View>
      <View style={layout.grid}>
        <View style={layout.cell}>
          <Label>{t('fieldDeceasedName')}</Label>
          <Input accessibilityLabel={t('fieldDeceasedName')} defaultValue="Kamla Devi" />
          <FieldHint>{t('idExample', { example: 'Kamla' })}</FieldHint>
        </View>
        <View style={layout.cell}>
          <Label>{t('dobYearField')}</Label>
          <MenuSelect
            triggerLabel={t('dobYearField')}
            valueText={year}
            accessibilityValue={{ text: year }}
            options={YEARS.map((value) => ({ value, label: value }))}
            selected={year}
            onSelect={setYear}
          />
          <FieldWarning>{t('ageReviewConfirm')}</FieldWarning>
        </View>
        <View style={layout.cell}>
          <Label>{t('caseIdentifier')}</Label>
          <Input invalid accessibilityLabel={t('caseIdentifier')} placeholder="MP-0000" />
          <FieldError>{t('caseIdRequired')}</FieldError>
        </View>
        <View style={layout.cell}>
          <Label>{t('fieldRemarks')}</Label>
          <Textarea accessibilityLabel={t('fieldRemarks')} placeholder={t('remarksHelp')} />
        </View>
      </View>
      <RadioGroup accessibilityLabel={t('fieldSex')}>
        {['sexFemale', 'sexMale', 'sexUndetermined'].map((key) => (
          <RadioRow key={key} label={t(key)} selected={sex === key} onPress={() => setSex(key)} />
        ))}
      </RadioGroup>
      <View style={layout.row}>
        <Chip selected accessibilityState={{ selected: true }}>
          {t('filterAll')}
        </Chip>
        <Chip accessibilityState={{ selected: false }}>{t('filterTodo')}</Chip>
        <Chip disabled>{t('filterSent')}</Chip>
      </View>
      <Separator />
      <FoldButton label={t('viewDetails')} expanded={open} onPress={() => setOpen(!open)} style={layout.nowrap}>
        <Body>{t('viewDetails')}</Body>
        <Chevron expanded={open} />
      </FoldButton>
      {open && <ReportBox>{t('clockSpanDays', { days: 2, hours: 4 })}</ReportBox>}
      <Alert>{t('enrolCheckServer')}</Alert>
      <Alert variant="warning">{t('ageReviewConfirm')}</Alert>
      <Alert variant="destructive">{t('certificateFailed')}</Alert>
      <View style={layout.row}>
        <Button label={t('dorisSaveCauseOfDeath')} />
        <Button variant="secondary" label={t('edit')} />
        <Button variant="outline" label={t('cancel')} />
        <Button variant="ghost" label={t('viewDetails')} />
        <Button variant="destructive" label={t('locationClear')} />
        <Button loading label={t('sendNow')} />
        <Button disabled variant="outline" label={t('cancel')} />
      </View>
      <View style={layout.row}>
        {[0, 1, 2, 3, 4, 5].map((index) => {
          // The flag is true only for index 5, the last of the six swatches, so that this variant
          // stands beside the ordinary ones. Each swatch shows the tint as an 8 point border
          // around the bar colour.
          const colour = chartFor(ui, index, index === 5);
          return (
            <View key={index} style={{ padding: 8, backgroundColor: colour.tint, borderRadius: 4 }}>
              <View style={{ width: 32, height: 12, backgroundColor: colour.bar }} />
            </View>
          );
        })}
      </View>
    </Card>
  );
}
