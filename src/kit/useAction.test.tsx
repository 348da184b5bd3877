import { act, renderHook } from '@testing-library/react';
import { useAction } from './useAction';

test('a double tap runs once; its failure shows until the next attempt', async () => {
  const { result } = renderHook(useAction);
  const save = vi.fn(() => Promise.reject(new Error('Refused')));
  await act(() => Promise.all([result.current.attempt(save, String), result.current.attempt(save, String)]));
  expect(save).toHaveBeenCalledOnce();
  expect(result.current).toMatchObject({ busy: false, message: 'Error: Refused' });
  await act(() => result.current.attempt(async () => {}));
  expect(result.current.message).toBe('');
});
