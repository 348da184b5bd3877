import {
  clearWebRecall,
  interviewerNameFromAccount,
  readWebRecall,
  recallChanged,
  recallFromData,
  withInterviewerRecall,
  writeWebRecall,
} from './interviewerRecall';

afterEach(() => {
  vi.unstubAllGlobals();
});

test('what the interviewer typed of themselves is found again', () => {
  const recall = recallFromData({ Id10010c: '7', Id10010: ' Asha ', Id10010a: 0, Id10010b: ' ', Id10007: 'x' });
  expect(JSON.stringify(recall)).toBe('{"Id10010":" Asha ","Id10010a":0,"Id10010c":"7"}');
  expect(recallFromData({ Id10010: ' ', Id10010a: Number.NaN })).toBeUndefined();
  expect([recallChanged(recall, { ...recall }), recallChanged(recall, undefined)]).toEqual([false, true]);
});

test('an interview starts with answers, then overrides, then what is remembered, then the account’s name', () => {
  expect(interviewerNameFromAccount(' Zoë  Núñez-2 ')).toBe('Zoe Nunez');
  expect(interviewerNameFromAccount('आशा')).toBe('');
  expect(withInterviewerRecall({ Id10010: 'Zoë 2' }, { Id10010: 'Old' })).toEqual({ Id10010: 'Zoe' });
  expect(withInterviewerRecall({ Id10010: 'आशा' }, null, 'Ravi K.')).toEqual({ Id10010: 'Ravi K' });
  expect(withInterviewerRecall(undefined, {}, 'Ravi', { Id10010a: 40 })).toEqual({ Id10010a: 40 });
  expect(withInterviewerRecall({}, { Id10010a: 30, Id10010c: '7' }, null, { Id10010a: 40 })).toEqual({
    Id10010a: 40,
    Id10010c: '7',
  });
});

test('signing out of the browser forgets every interviewer; missing storage is no failure', () => {
  expect(readWebRecall('u1')).toBeUndefined();
  expect(() => clearWebRecall()).not.toThrow();
  const items = new Map([['other', '1']]);
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => items.get(key) ?? null,
    setItem: (key: string, value: string) => items.set(key, value),
    removeItem: (key: string) => items.delete(key),
    key: (index: number) => [...items.keys()][index] ?? null,
    get length() {
      return items.size;
    },
  });
  writeWebRecall('u1', { Id10010: 'Asha' });
  writeWebRecall('u1', undefined);
  writeWebRecall('u2', { Id10010: 'Ravi' });
  expect(readWebRecall('u1')).toEqual({ Id10010: 'Asha' });
  clearWebRecall();
  expect([...items.keys()]).toEqual(['other']);
});
