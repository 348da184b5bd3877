import { showSheet } from './preview/sheet';

export const hasDateDialog = (): boolean => true;

const two = (value: number) => String(value).padStart(2, '0');
const isoDay = (date: Date) =>
  `${String(date.getFullYear()).padStart(4, '0')}-${two(date.getMonth() + 1)}-${two(date.getDate())}`;

export async function pickNativeDate(value: Date, limits: { min?: Date; max?: Date } = {}): Promise<Date | null> {
  const input = document.createElement('input');
  input.type = 'date';
  input.setAttribute('aria-label', 'Date');
  input.value = isoDay(value);
  if (limits.min) input.min = isoDay(limits.min);
  if (limits.max) input.max = isoDay(limits.max);
  const chosen = await showSheet(
    '',
    '',
    [
      { label: 'Cancel', value: false },
      { label: 'OK', value: true, strong: true },
    ],
    { content: input, outside: { value: false } },
  );
  const [year, month, day] = input.value.split('-').map(Number);
  if (!chosen || !year || !month || !day) return null;
  const date = new Date(2000, month - 1, day);
  date.setFullYear(year);
  return date;
}
