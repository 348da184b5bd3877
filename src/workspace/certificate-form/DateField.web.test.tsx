import { fireEvent, render, screen } from '@testing-library/react';
import { DateField } from './DateField';

test('a typed date is reported when it is finished, a picked one at once', () => {
  const onChange = vi.fn();
  render(<DateField label="Born" value="" onChange={onChange} />);
  const input = screen.getByLabelText('Born');
  for (const year of ['0002', '0020', '0202', '2025']) {
    fireEvent.keyDown(input, { key: year.at(-1) });
    fireEvent.change(input, { target: { value: `${year}-03-01` } });
  }
  fireEvent.blur(input);
  fireEvent.pointerDown(input);
  fireEvent.change(input, { target: { value: '2025-03-02' } });
  expect(onChange.mock.calls).toEqual([['2025-03-01'], ['2025-03-02']]);
});

test('a date that does not exist leaves the stored one, and says so; an emptied field clears it', () => {
  const onChange = vi.fn();
  render(<DateField label="Died" value="2025-11-30" onChange={onChange} />);
  const input = screen.getByLabelText<HTMLInputElement>('Died');
  const type = (value: string, badInput: boolean) => {
    fireEvent.keyDown(input, { key: '1' });
    fireEvent.change(input, { target: { value } });
    Object.defineProperty(input, 'validity', { value: { badInput }, configurable: true });
  };
  for (const leave of [() => fireEvent.keyDown(input, { key: 'Enter' }), () => fireEvent.blur(input)]) {
    type('', true);
    expect(screen.queryByText(/^That date is incomplete/)).toBeNull();
    leave();
    screen.getByText(/^That date is incomplete/);
    expect(input.value).toBe('2025-11-30');
  }
  expect(onChange).not.toHaveBeenCalled();
  type('', false);
  fireEvent.blur(input);
  expect(onChange.mock.calls).toEqual([['']]);
});

test('a year of two digits leaves the stored date, and says so', () => {
  const onChange = vi.fn();
  render(<DateField label="Died" value="2025-11-30" onChange={onChange} />);
  const input = screen.getByLabelText<HTMLInputElement>('Died');
  const type = (value: string) => {
    fireEvent.keyDown(input, { key: '5' });
    fireEvent.change(input, { target: { value } });
    fireEvent.blur(input);
  };
  type('0025-12-01');
  screen.getByText(/^That date is before 1900/);
  expect([input.value, onChange.mock.calls]).toEqual(['2025-11-30', []]);
  type('2025-12-01');
  expect([screen.queryByText(/^That date/), onChange.mock.calls]).toEqual([null, [['2025-12-01']]]);
});
