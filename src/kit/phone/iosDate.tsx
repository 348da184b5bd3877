/**
 * Lets the form ask for a date where the phone has no date dialog of its own to open (iOS): the question goes over a
 * small bus to the host, which renders the choice.
 */
import { useEffect, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { t, uiLanguageTag } from '../../language/i18n';
import { padded } from '../../lib/dates';
import { ConfirmDialog } from '../ConfirmDialog';
import { MenuSelect } from '../desk/MenuSelect';

/** The local calendar day as YYYY-MM-DD. */
export const isoFromDate = (date: Date): string =>
  `${date.getFullYear()}-${padded(date.getMonth() + 1)}-${padded(date.getDate())}`;

/** Local midnight of a YYYY-MM-DD day; now, for anything else. */
export function dateFromIso(text: string | null | undefined): Date {
  const [, year, month, day] = /^(\d{4})-(\d{2})-(\d{2})$/.exec(text ?? '') ?? [];
  return year === undefined ? new Date() : new Date(Number(year), Number(month) - 1, Number(day));
}

interface IosDateRequest {
  id: number;
  /** The date to show first. */
  initial: Date;
}

type Listener = (request: IosDateRequest | null) => void;

let lastId = 0;
let pending: (IosDateRequest & { settle: (iso: string | null) => void }) | null = null;
const listeners = new Set<Listener>();

const visible = (): IosDateRequest | null => pending && { id: pending.id, initial: pending.initial };
const tell = () => {
  const request = visible();
  for (const listener of [...listeners]) listener(request);
};

/** The chosen day, or null when the user turned back or somebody else asked meanwhile. */
export function requestIosDate(initial: string | null | undefined): Promise<string | null> {
  pending?.settle(null);
  return new Promise((settle) => {
    lastId += 1;
    pending = { id: lastId, initial: dateFromIso(initial), settle };
    tell();
  });
}

export function finishIosDate(id: number, date: Date | null | undefined): void {
  if (pending?.id !== id) return;
  const { settle } = pending;
  pending = null;
  tell();
  settle(date ? isoFromDate(date) : null);
}

/** The listener is called at once with the pending request, and again at every change. */
export function subscribeIosDate(listener: Listener): () => void {
  listeners.add(listener);
  listener(visible());
  return () => {
    listeners.delete(listener);
  };
}

/** Draws the choice for a pending request. On Android nobody asks, as the phone has its own dialog. */
export function IosDatePickerHost() {
  const [request, setRequest] = useState<IosDateRequest | null>(null);
  useEffect(() => subscribeIosDate(setRequest), []);
  return request && <DateDialog key={request.id} {...request} />;
}

const FIRST_YEAR = 1900;

const numbers = (from: number, to: number) =>
  Array.from({ length: Math.max(0, to - from + 1) }, (_, index) => from + index);

function DateDialog({ id, initial }: IosDateRequest) {
  const [year, setYear] = useState(initial.getFullYear());
  const [month, setMonth] = useState(initial.getMonth());
  const [chosenDay, setDay] = useState(initial.getDate());
  const daysInMonth = new Date(year, month + 1, 0).getDate();
  const day = Math.min(chosenDay, daysInMonth);

  const monthName = (index: number) => new Date(2000, index, 1).toLocaleDateString(uiLanguageTag(), { month: 'long' });
  const lastYear = Math.max(new Date().getFullYear(), initial.getFullYear());
  const menu = (
    label: string,
    values: number[],
    current: number,
    choose: (value: number) => void,
    name: (value: number) => string = String,
  ) => (
    <MenuSelect
      triggerLabel={label}
      valueText={name(current)}
      accessibilityValue={{ text: name(current) }}
      options={values.map((value) => ({ value: String(value), label: name(value) }))}
      selected={String(current)}
      onSelect={(value) => choose(Number(value))}
    />
  );
  return (
    <ConfirmDialog
      title={t('datePickerTitle')}
      confirmLabel={t('datePickerDone')}
      onConfirm={() => finishIosDate(id, new Date(year, month, day))}
      onCancel={() => finishIosDate(id, null)}
    >
      <View style={sheet.menus}>
        {menu(t('datePickerDay'), numbers(1, daysInMonth), day, setDay)}
        {menu(t('datePickerMonth'), numbers(0, 11), month, setMonth, monthName)}
        {menu(t('dobYearField'), numbers(Math.min(FIRST_YEAR, year), lastYear), year, setYear)}
      </View>
    </ConfirmDialog>
  );
}

const sheet = StyleSheet.create({ menus: { flexDirection: 'row', flexWrap: 'wrap', gap: 8 } });
