/** Opening an interview for coding on the phone, once the display pack and the questionnaire are loaded. */
import { performance } from 'node:perf_hooks';
import { createPracticeServer } from '../practice-server/server';
import { displayPackIndex } from '../src/coding/case-view/builtInDisplayPack';
import { certificateSeedFromInterview } from '../src/coding/case-view/certificateSeed';
import { localCaseHeader, localCaseView } from '../src/coding/case-view/localCaseView';
import { serverKeptAnswers } from '../src/coding/case-view/relevance';
import { type Figure, middle } from './figure';

export async function run(): Promise<Figure[]> {
  // Loaded before any clock starts, since only the work for a single case is to be timed.
  const index = await displayPackIndex();
  const interviews = [...createPracticeServer({ deaths: 3 }).state.interviews.values()];
  let answered = 0;
  const taken = interviews.map(({ answers_json }) => {
    const begun = performance.now();
    // An answer that has become irrelevant costs a second pass.
    const data = { Id10149: 'yes', ...JSON.parse(answers_json) };
    const answers = serverKeptAnswers({ instrumentVersion: '2026081401', data }, Date.now());
    const view = localCaseView(index, answers);
    // Asks for every category in turn, so that the time covers all pages and not just the first
    // one shown.
    for (const { code } of view.categories) view.category(code);
    localCaseHeader(view, answers);
    certificateSeedFromInterview(data);
    answered += Object.keys(data).length;
    return performance.now() - begun;
  });
  const size = `${Math.round(answered / interviews.length)} answers, every page`;
  // The first case also warms up the code, so it is dropped. Should three interviews come, two
  // times remain, and both the median and p95 are the slower one: floor(2 × 0.5) and floor(2 ×
  // 0.95) are both 1.
  return [{ name: 'Open a further case on the phone', size, ...middle(taken.slice(1)), unit: 'ms', limit: 20 }];
}
