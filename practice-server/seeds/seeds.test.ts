/*
 * Starts whole practice servers and checks what the seeds left in their state. The first test
 * validates each completed interview against its project's questionnaire and traces it back to its
 * story. The second looks at the smallest useful server for its queues, and at a larger one for
 * its drafts.
 */
import { validateSubmission } from '@corvelle/quellform/surface';
import { finalCause, isCoded, queueOf } from '../coding/workflow';
import { createPracticeServer } from '../server';
import type { Project } from '../state';
import { instrumentOf } from './answers';
import { STORIES } from './stories';

test('every seeded interview passes the questionnaire as it stands, and tells its story', () => {
  const { state } = createPracticeServer({ deaths: 60 });
  const told = new Set<unknown>();
  for (const interview of state.interviews.values()) {
    if (interview.outcome !== 'completed') continue;
    // seedWholeInterview adds the outcome next to the answers, so it is taken out before
    // validation.
    const { interview_outcome: _, ...answers } = JSON.parse(interview.answers_json);
    const result = validateSubmission(instrumentOf(state.projects.get(interview.project_id) as Project), answers);
    expect(result.issues).toEqual([]);
    expect(result.data).toMatchObject(answers);
    // Finds the story by filling in the first name again, which works only while no two narratives
    // are alike.
    const story = STORIES.find(({ narrative }) => narrative.replaceAll('NAME', answers.Id10017) === answers.Id10476);
    // Without a matching story the left side is undefined, so this fails as well.
    expect(story?.yes.split(' ').filter((name) => answers[name] !== 'yes')).toEqual([]);
    expect(finalCause(interview) !== null).toBe(isCoded(interview));
    told.add(story);
  }
  expect(told.size).toBe(STORIES.length);
});

test('three deaths are enough for work in every mode, and what is under way has its draft', () => {
  const { state } = createPracticeServer({ deaths: 3 });
  for (const role of ['coder', 'reviewer'] as const) {
    const modes = queueOf(state, role).map(({ project_id }) => state.projects.get(project_id)?.coding.project_mode);
    expect(new Set(modes).size).toBe(4);
  }
  const { deaths, drafts } = createPracticeServer({ deaths: 60 }).state;
  const begun = [...drafts.values()].filter(({ status }) => status === 'draft').map(({ death_id }) => death_id);
  // Compares the order too: drafts must have been stored in the order of their deaths.
  expect(begun).toEqual([...deaths.values()].filter(({ state }) => state === 'in_progress').map((d) => d.death_id));
});
