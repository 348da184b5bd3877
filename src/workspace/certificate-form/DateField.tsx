import { isFullIso, todayIso } from '../../coding/icd11/datePrecision';
import { ControlText, FieldButton, useUi } from '../../kit/desk/formKit';
import { Icon, icons } from '../../kit/icons';
import { pickDate } from '../../kit/phone/datePicker';
import { type DateFieldProps, DateFieldShell } from './DateFieldShell';

/** Full dates are chosen in the phone's date dialog. */
export function DateField({ now, timeZone, ...props }: DateFieldProps) {
  const { t } = useUi();
  return (
    <DateFieldShell
      {...props}
      date={(value, onChange) => (
        <FieldButton
          accessibilityLabel={props.label}
          accessibilityValue={{ text: value || 'Not set' }}
          onPress={() => {
            void pickDate(isFullIso(value) ? value : todayIso(now, timeZone)).then((day) => day && onChange(day));
          }}
        >
          <ControlText>{value || 'Select date'}</ControlText>
          <Icon name={icons.calendar} color={t.mutedForeground} size={20} />
        </FieldButton>
      )}
    />
  );
}
