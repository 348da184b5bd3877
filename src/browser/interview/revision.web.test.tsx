// Loaded before the test, whose waits are too short for that on a busy machine.
import '@corvelle/quellform/browser';
import { act, fireEvent, screen, waitFor } from '@testing-library/react';
import { PRACTICE } from '../../../practice-server/accounts';
import type { Interview } from '../../../practice-server/state';
import { openBrowserApp } from '../../testing/testBrowserApp';
import { answersOnServer, correctOnServer } from '../../testing/testCorrection';
import './InterviewScreen';

// By text: queries by role take seconds on a page of the questionnaire.
async function press(text: string | RegExp): Promise<void> {
  const found = await screen.findAllByText(text);
  await act(async () => void fireEvent.click(found.at(-1) as HTMLElement));
}

test('what others correct while an interview is revised stays, and so do the own changes', async () => {
  let interview = {} as Interview;
  const { state } = openBrowserApp(
    ({ deaths, interviews }) => {
      const name = PRACTICE.supervised.submitted;
      const death = [...deaths.values()].findLast(({ fields }) => fields.deceased_name === name);
      const found = [...interviews.values()].find(({ death_id }) => death_id === death?.death_id);
      if (!death || !found) throw new Error(`${name} has no interview`);
      interview = found;
      const { draft_id: revisionDraftId, project_id: revisionProjectId, va_sid: revisionVaSid } = found;
      const named = { revisionDraftId, revisionProjectId, revisionVaSid, revisionSiteId: death.site_id };
      return `/interview?${new URLSearchParams(named)}`;
    },
    PRACTICE.surveyor,
    undefined,
    { deaths: 3 },
  );
  const familyName = await screen.findByTestId('question-card-Id10018', undefined, { timeout: 20_000 });
  fireEvent.change(familyName.querySelector('input') as HTMLElement, { target: { value: 'Misal' } });
  await screen.findByText(/^This revision has unsaved changes.*press "Complete"\.$/);
  correctOnServer(state, interview, { Id10017: 'Savita', Id10018: 'Corrected' });

  await press('Correct an interviewer entry');
  await press(/Interview outcome$/);
  await press('Complete');
  await screen.findByText(/^This interview was corrected after you opened it.*family name\?$/);
  expect(answersOnServer(interview)).toMatchObject({ Id10017: 'Savita', Id10018: 'Corrected' });
  await press('Complete');
  await waitFor(() => expect(location.pathname).not.toBe('/interview'));
  expect(answersOnServer(interview)).toMatchObject({ Id10017: 'Savita', Id10018: 'Misal' });
});
