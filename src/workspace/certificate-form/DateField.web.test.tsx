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
