/** A calendar over the page in which one day is picked. Its words come from the browser, in the form's language. */
import { useLayoutEffect, useRef, useState } from 'react';
import { dateFormat } from '../controls/dateText';
import { formatLocalDate } from '../engine/expression';
import { resolveUiMessages, WHO_VA_BUILT_IN_UI_TRANSLATIONS } from '../engine/messages';
import { isValidIsoDate } from '../engine/rules';
import { useFormTheme } from '../theme/theme';
import { role } from '../theme/themeBridge';
import { domStyle, fontFamily } from './domStyle';

interface Month {
  year: number;
  /** From 0. */
  month: number;
}

/**
 * Expects a date as YYYY-MM-DD: 2020-07-05 gives the year 2020 and the month 6.
 */
const monthOf = (date: string): Month => ({ year: Number(date.slice(0, 4)), month: Number(date.slice(5, 7)) - 1 });
const moved = ({ year, month }: Month, by: number): Month => {
  // Counting in months since year 0 carries over the turn of the year: December 2020 is 24,251,
  // one more is 24,252, which is month 0 of 2021.
  const months = year * 12 + month + by;
  return { year: Math.floor(months / 12), month: months % 12 };
};
/**
 * Padding gives all dates the same form, so comparing them as text compares them in time. The day
 * is not checked, which isOpen relies on when it asks for a 31st in whatever month.
 */
const isoDate = ({ year, month }: Month, day: number) =>
  [String(year).padStart(4, '0'), month + 1, day].map((part) => String(part).padStart(2, '0')).join('-');
/**
 * Day 0 is allowed and means the last day of the month before. Working in UTC keeps the time zone
 * of the device from moving a date to its neighbour.
 */
const utc = ({ year, month }: Month, day = 1) => Date.UTC(year, month, day);

/** 3 January 2021 was a Sunday. */
const WEEK = Array.from({ length: 7 }, (_, day) => Date.UTC(2021, 0, 3 + day));
/**
 * How far the list of years reaches back when there is no valid lower limit.
 */
const YEARS_BACK = 150;

interface CalendarProps {
  heading: string;
  locale: string;
  value: string;
  min: string | undefined;
  max: string | undefined;
  onPick: (date: string) => void;
  onClose: () => void;
}

/**
 * The month on view is the one thing the calendar remembers. Picking a day or closing is only
 * reported; whoever renders the calendar has to take it away.
 */
export function Calendar({ heading, locale, value, min, max, onPick, onClose }: CalendarProps) {
  const theme = useFormTheme();
  const dialog = useRef<HTMLDialogElement>(null);
  // A date that does not exist, such as 2020-02-30, counts as none chosen, and a limit that is not
  // a valid date counts as no limit.
  const chosen = isValidIsoDate(value) ? value : undefined;
  const first = min !== undefined && isValidIsoDate(min) ? min : undefined;
  const last = max !== undefined && isValidIsoDate(max) ? max : undefined;
  const today = formatLocalDate(Date.now());
  // Opens at the chosen day, else at the upper limit if that is past, else at today. With a limit
  // of 2020-02-29 and nothing chosen it shows February 2020 and not a month full of closed days.
  // This is worked out once, so a value that changes later does not move the view.
  const [shown, setShown] = useState(() => monthOf(chosen ?? (last !== undefined && last < today ? last : today)));
  const messages = resolveUiMessages(locale, WHO_VA_BUILT_IN_UI_TRANSLATIONS);
  const look = (...roles: unknown[]) => domStyle(roles, theme);

  // The dialog has to be opened by showModal, which puts it above the page and makes the rest
  // inert. The chosen day takes the focus afterwards, because opening sets a focus of its own.
  useLayoutEffect(() => {
    dialog.current?.showModal();
    dialog.current?.querySelector<HTMLElement>('[aria-pressed="true"]')?.focus();
  }, []);

  const monthName = dateFormat(locale, { month: 'long' }).format;
  const fullDate = dateFormat(locale, { dateStyle: 'full' }).format;
  const weekday = dateFormat(locale, { weekday: 'short' }).format;
  // For February 2020 this is day 0 of March, which is 29 February.
  const days = new Date(utc(moved(shown, 1), 0)).getUTCDate();
  // The weekday of the first, with Sunday as 0, moves day one to its column: 1 July 2020 was a
  // Wednesday, so 3 columns stay empty and it starts in the fourth.
  const lead = new Date(utc(shown)).getUTCDay();
  const lastYear = monthOf(last ?? today).year;
  const firstYear = first ? monthOf(first).year : lastYear - YEARS_BACK;
  // Newest year first: limits in 2020 and 2022 give 2022, 2021, 2020. At least one year remains
  // even where the lower limit lies after the upper.
  const years = Array.from({ length: Math.max(1, lastYear - firstYear + 1) }, (_, index) => lastYear - index);
  // Without an upper limit the arrows can go beyond the current year, and a chosen date may lie
  // outside the limits. The list needs the year on view as an option to be able to show it.
  if (!years.includes(shown.year)) years.push(shown.year);
  // A month is open if some day of it may lie within the limits. With a lower limit of 2020-02-10,
  // February passes because 2020-02-31 is not less as text, while 2020-01-31 is, so January is
  // closed.
  const isOpen = (month: Month) =>
    (first === undefined || isoDate(month, 31) >= first) && (last === undefined || isoDate(month, 1) <= last);

  // The button is named after the month it leads to, not after its direction. The two lists do not
  // ask isOpen, so a closed month can still be shown through them; its days are then disabled one
  // by one.
  const step = (by: number, icon: string) => {
    const target = moved(shown, by);
    return (
      <button
        type="button"
        aria-label={`${monthName(utc(target))} ${target.year}`}
        disabled={!isOpen(target)}
        onClick={() => setShown(target)}
        style={look(styles.button, !isOpen(target) && styles.closed)}
      >
        <DatePickerIcon name={icon} />
      </button>
    );
  };

  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents: the keyboard closes a dialog with Escape
    <dialog
      ref={dialog}
      aria-label={heading}
      onCancel={onClose}
      onClick={(event) => {
        // The dialog itself fills the window, so a click beside the panel has the dialog as its
        // target, while a click within the panel has something deeper and must not close it.
        if (event.target === event.currentTarget) onClose();
      }}
      style={look(styles.screen)}
    >
      <div style={look(styles.panel)}>
        <div style={look(styles.bar)}>
          <strong style={look(styles.heading)}>{heading}</strong>
          <button type="button" aria-label={messages.close} onClick={onClose} style={look(styles.button)}>
            <DatePickerIcon name="close" />
          </button>
        </div>
        <div style={look(styles.bar)}>
          {step(-1, 'left')}
          <select
            aria-label={messages.month}
            value={shown.month}
            onChange={(event) => setShown({ ...shown, month: Number(event.target.value) })}
            style={look(styles.select)}
          >
            {Array.from({ length: 12 }, (_, month) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: the months of a year
              <option key={month} value={month}>
                {monthName(Date.UTC(2021, month))}
              </option>
            ))}
          </select>
          <select
            aria-label={messages.year}
            value={shown.year}
            onChange={(event) => setShown({ ...shown, year: Number(event.target.value) })}
            style={look(styles.select)}
          >
            {years.map((year) => (
              <option key={year}>{year}</option>
            ))}
          </select>
          {step(1, 'right')}
        </div>
        <div style={look(styles.days)}>
          {WEEK.map((day) => (
            <span key={day} aria-hidden style={look(styles.weekday)}>
              {weekday(day)}
            </span>
          ))}
          {Array.from({ length: days }, (_, index) => isoDate(shown, index + 1)).map((date, index) => {
            // Both limits are included: from 2020-02-10 to 2020-02-20 eleven days stay open.
            const isClosed = (first !== undefined && date < first) || (last !== undefined && date > last);
            return (
              <button
                key={date}
                type="button"
                aria-label={fullDate(utc(shown, index + 1))}
                aria-pressed={date === chosen}
                aria-current={date === today ? 'date' : undefined}
                disabled={isClosed}
                onClick={() => onPick(date)}
                style={{
                  ...look(
                    styles.button,
                    date === today && styles.today,
                    isClosed && styles.closed,
                    date === chosen && styles.chosen,
                  ),
                  ...(index === 0 && { gridColumnStart: lead + 1 }),
                }}
              >
                {index + 1}
              </button>
            );
          })}
        </div>
      </div>
    </dialog>
  );
}

/**
 * The keys are the names that the buttons pass to DatePickerIcon; a name without an entry would
 * draw an empty icon.
 */
const ICON_PATHS: Record<string, string> = {
  left: 'M15 18l-6-6 6-6',
  right: 'M9 18l6-6-6-6',
  close: 'M18 6L6 18M6 6l12 12',
};

/**
 * Hidden from screen readers because the buttons around it carry their own labels. The stroke
 * takes the text colour of its button.
 */
const DatePickerIcon = ({ name }: { name: string }) => (
  <svg width={22} height={22} viewBox="0 0 24 24" fill="none" aria-hidden focusable={false}>
    <path d={ICON_PATHS[name]} stroke="currentColor" strokeWidth={2} strokeLinecap="round" strokeLinejoin="round" />
  </svg>
);

/**
 * Takes away the margin, border and padding that browsers give to dialogs, buttons and lists.
 */
const plain = { margin: 0, borderWidth: 0, padding: 0 } as const;
/**
 * The screen lifts the maximum size that browsers set on a dialog. It has to cover the whole
 * window, both for the shade and for closing by a click beside the panel.
 */
const styles = {
  screen: {
    ...plain,
    position: 'fixed',
    inset: 0,
    display: 'grid',
    placeItems: 'center',
    width: '100%',
    height: '100%',
    maxWidth: 'none',
    maxHeight: 'none',
    backgroundColor: 'rgba(31, 41, 55, 0.45)',
    fontFamily,
  },
  panel: role(
    { width: 'min(352px, 100vw)' as never, boxSizing: 'border-box', borderRadius: 12, padding: 16 },
    { backgroundColor: 'surface', color: 'ink', borderRadius: 'cardRadius' },
  ),
  bar: { display: 'flex', alignItems: 'center', gap: 8, marginBottom: 12 },
  heading: { flex: 1, fontSize: 16, lineHeight: 22 },
  button: {
    ...plain,
    display: 'grid',
    placeItems: 'center',
    minWidth: 40,
    height: 44,
    borderRadius: 8,
    backgroundColor: 'transparent',
    color: 'inherit',
    font: 'inherit',
    cursor: 'pointer',
  },
  select: role(
    {
      ...plain,
      minWidth: 0,
      height: 44,
      flexGrow: 1,
      borderWidth: 1,
      borderStyle: 'solid',
      borderRadius: 8,
      fontSize: 16,
    },
    { backgroundColor: 'surface', color: 'ink', borderColor: 'controlBorder', borderRadius: 'controlRadius' },
  ),
  days: { display: 'grid', gridTemplateColumns: 'repeat(7, 1fr)', gap: 2 },
  weekday: role({ textAlign: 'center', fontSize: 12, lineHeight: 24 }, { color: 'muted' }),
  today: role({}, { backgroundColor: 'brandSoft' }),
  chosen: role({ fontWeight: '700' }, { backgroundColor: 'brand', color: 'surface' }, { keys: { color: 'onPrimary' } }),
  closed: { opacity: 0.35, cursor: 'default' },
};
