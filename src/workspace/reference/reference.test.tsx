import { act, render, screen } from '@testing-library/react';
import { NetworkError } from '../../model/errors';
import { AssociatedVaCodes } from './AssociatedVaCodes';
import { smartVaSummary } from './smartVaSummary';

test('"not mapped" is remembered; a failed lookup shows nothing and is asked again', async () => {
  const api = { getVaDefinitionForIcd: vi.fn().mockRejectedValueOnce(new NetworkError()).mockResolvedValue(null) };
  const note = <AssociatedVaCodes api={api} code="1A00" />;
  const { container } = await act(async () => render(note));
  expect(container.textContent).toBe('');
  await act(async () => [render(note), render(note)]);
  expect(screen.getAllByText('VA cause: not mapped')).toHaveLength(2);
  expect(api.getVaDefinitionForIcd).toHaveBeenCalledTimes(2);
});

test('a SmartVA result is read defensively', () => {
  expect(smartVaSummary([1])).toMatchObject({ demographics: 'Missing', causes: [] });
  const summary = smartVaSummary({
    age: '45.0',
    gender: 2,
    causes: [
      { cause: 'NaN' },
      null,
      { cause: 'Stroke', rank: 7, icd10: 'I64', likelihood: 'NaN' },
      { cause: 'TB', rank: '3' },
    ],
    key_symptoms: ['Fever', null, 'Fever'],
    symptoms: ['Age quartile: 65+ years', 'Previous diagnosis of Diabetes', 'Open Response Word: fell', 'Cough'],
  });
  expect(summary).toEqual({
    noResult: false,
    demographics: '45 years · Female',
    causes: [
      { rank: 1, cause: 'Stroke', likelihood: '', codes: 'ICD-10 I64 · ICD-11 unavailable' },
      { rank: 3, cause: 'TB', likelihood: '', codes: '' },
    ],
    keySymptoms: ['Fever'],
    diagnoses: ['Diabetes'],
    narrativeWords: ['fell'],
    otherSymptoms: ['Cough'],
  });
  expect(smartVaSummary({ age: 2 / 365 }).demographics).toBe('0.005 years · Missing');
});
