// The phone's own date dialog.
import { DateTimePickerAndroid } from '@react-native-community/datetimepicker';
import { Platform } from 'react-native';

/** Whether `pickNativeDate` works here; on iOS the app renders the picker itself. */
export const hasDateDialog = (): boolean => Platform.OS === 'android';

/** The chosen day, or null when the user turned back. */
export function pickNativeDate(value: Date, limits: { min?: Date; max?: Date } = {}): Promise<Date | null> {
  return new Promise((resolve, reject) => {
    DateTimePickerAndroid.open({
      value,
      mode: 'date',
      ...(limits.min && { minimumDate: limits.min }),
      ...(limits.max && { maximumDate: limits.max }),
      onValueChange: (_event: unknown, date?: Date) => resolve(date ?? null),
      onDismiss: () => resolve(null),
      onError: reject,
    });
  });
}
