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
