import { fireEvent, render, screen } from '@testing-library/react';
import { SmartvaStatusPanel } from './SmartvaStatusPanel';
import type { SmartvaInput } from './useSmartvaLifecycle';

test('a finished run is done again when asked for, and the case is read anew', async () => {
  const runSmartva = vi.fn(async (va_sid: string) => ({ va_sid, status: 'queued' as const }));
  const input: SmartvaInput = {
    api: { runSmartva, getSmartvaStatus: () => Promise.reject(new Error('not asked for')) },
    identity: { vaSid: 's1', mode: 'coding' },
    status: 'done',
    canRun: true,
    onChanged: vi.fn(),
  };
  render(<SmartvaStatusPanel {...input} resultVisible />);
  screen.getByText(/result shown in the assessment steps/);
  fireEvent.click(screen.getByRole('button', { name: 'Regenerate' }));
  await screen.findByText(/^SmartVA has been queued/);
  screen.getByText('Queued');
  expect(runSmartva).toHaveBeenCalledExactlyOnceWith('s1', true);
  expect(input.onChanged).toHaveBeenCalledOnce();
});
