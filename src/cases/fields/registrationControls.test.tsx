/*
 * Drives the registration controls and the phone fields as a user would, by typing, pasting and
 * pressing. Small host components hold the state that a form would hold, since the controls keep
 * neither the value nor the issue themselves. Form writes both into an output element, and the
 * tests read them back from there. Phones does the same for the two numbers and passes validity
 * reports on to the test.
 */
import { render, screen } from '@testing-library/react';
import { userEvent } from '@testing-library/user-event';
import { useState } from 'react';
import { type AppState, AppStateContext } from '../../app-state/appState';
import { PhoneNumbers, type PhoneNumbersProps } from './phoneFields';
import { NativeRegistrationFieldControl, type NativeRegistrationFieldControlProps } from './registrationControls';

type Field = Pick<NativeRegistrationFieldControlProps, 'field' | 'appearance'>;

/** Draws the field as a form does; what it holds and finds wrong stands beside it. */
function Form({ field, appearance, begin = '' }: Field & { begin?: string }) {
  // Both are fed back into the control, so a wrong value must survive its own report to be seen
  // here.
  const [value, setValue] = useState(begin);
  const [issue, setIssue] = useState<string>();
  return (
    <AppStateContext value={{ uiLocale: 'en' } as AppState}>
      <NativeRegistrationFieldControl
        {...{ field, appearance, value, issue }}
        label="Field"
        onChange={setValue}
        onIssue={setIssue}
      />
      <output>{`${value} ${issue ?? 'fine'}`}</output>
    </AppStateContext>
  );
}

/**
 * An output element has the role of status by default. Its text is the value, a blank, and the
 * issue's key or the word fine.
 */
const held = () => screen.getByRole('status').textContent;

// 130 is refused and 125 passes, so the limit lies between them. The wrong age is still kept as
// typed.
test('an impossible age stays in the field and is named', async () => {
  render(<Form field="age_years" />);
  const field = screen.getByRole('textbox', { name: 'Field' });
  await userEvent.type(field, '130');
  expect(held()).toBe('130 errAge');
  await userEvent.clear(field);
  await userEvent.type(field, '125');
  expect(held()).toBe('125 fine');
});

// The year 1950 goes to the date control as 1950-01-01. One step up comes back as a whole date, of
// which the first four characters are kept.
test('of a birth date only as much is kept as is known', async () => {
  render(<Form field="date_of_birth_partial" appearance="year" begin="1950" />);
  await userEvent.click(screen.getByRole('button', { name: 'Increase' }));
  expect(held()).toBe('1951 fine');
});

/**
 * Starts without numbers, so the second field is absent until its button is pressed.
 */
function Phones({ onValidity }: Pick<PhoneNumbersProps, 'onValidity'>) {
  const [values, setValues] = useState({});
  const change = (name: string, value: string) => setValues({ ...values, [name]: value });
  return <PhoneNumbers values={values} onChange={change} onValidity={onValidity} />;
}

test('a number loses its prefix, whether pasted or typed; a second one is asked for', async () => {
  const checked: unknown[] = [];
  render(<Phones onValidity={(...result) => checked.push(result)} />);
  const first = screen.getByRole<HTMLInputElement>('textbox', { name: 'Phone number' });
  await userEvent.click(first);
  await userEvent.paste('+91 98765 43210');
  expect(first.value).toBe('987 654 3210');
  await userEvent.click(screen.getByRole('button', { name: 'Add another number' }));
  const second = screen.getByRole<HTMLInputElement>('textbox', { name: 'Second phone' });
  // A leading zero is dropped like the country code: eleven digits typed, ten kept.
  await userEvent.type(second, '09876543210');
  expect(second.value).toBe('987 654 3210');
  await userEvent.clear(second);
  // Without a plus sign, 91 is taken for the country code once ten digits follow it.
  await userEvent.type(second, '91 98765 43210');
  expect(second.value).toBe('987 654 3210');
  await userEvent.clear(second);
  // Only eight digits follow the code, so the number is unfinished and its prefix has to stay
  // visible.
  await userEvent.type(second, '+91 98765 432');
  expect(second.value).toBe('+91 98765 432');
  await userEvent.tab();
  // Leaving a field reports its validity, and leaving the first one did so too; hence only the
  // last entry is looked at.
  expect(checked.at(-1)).toEqual(['informant_phone_2', false]);
  // Two more digits complete the ten, and now the prefix goes.
  await userEvent.type(second, '10');
  expect(second.value).toBe('987 654 3210');
});
