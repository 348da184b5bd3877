// The practice ICD-11 engine, through the layers that the app reads it with.
import { createPracticeIcd11 } from '@corvelle/practice-engines';
import { DORIS_DEMO_FIXTURE } from './demoExamples';
import { createOfflineEngine } from './engineWrapper';
import { certificateOf, testEditor } from './testEditor';

// Replays each recorded example through the editor and compares both processors with what was
// observed.
test.each(DORIS_DEMO_FIXTURE.examples)(
  'the $id example gives its recorded results',
  async ({ certificate, observed }) => {
    const { doris, codedit } = await (await testEditor()).editor.onProcess(0, certificate);
    // The later `report` key replaces the recorded one, so the report's wording isn't compared,
    // only that it contains "practice". The other recorded fields must match.
    expect(doris.result).toMatchObject({ ...observed.doris, report: expect.stringContaining('practice') });
    expect(codedit.result?.issueIds).toBe(observed.codedit.issueIds);
    // CoDEdit is expected to write a report exactly when it has issue ids.
    expect(Boolean(codedit.result?.report)).toBe(Boolean(observed.codedit.issueIds));
  },
);

test("the self-check's search and look-up succeed", async () => {
  // Uses the wrapper directly, without `testEditor`, so nothing has called `init` here; `retry` is
  // the first call and has to succeed with no files left to set up.
  const engine = createOfflineEngine(createPracticeIcd11());
  expect(await engine.retry()).toMatchObject({ ok: true, setup: { files: [] } });
  const found = await engine.search('myocardial infarction');
  expect(found).toMatchObject({
    data: { destinationEntities: expect.arrayContaining([expect.objectContaining({ theCode: 'BA41.Z' })]) },
  });
  expect(await engine.codeinfo('BC42.Z')).toMatchObject({ data: { code: 'BC42.Z' } });
});

// Each row holds the step, the codes of Part 1 line by line, the codes of Part 2 and the expected
// cause. In SP3, three lines of one code each lead to the code on the third; in M4 the cause is a
// cluster of both codes.
test.each([
  ['SP3', [['1G40'], ['CA40.Z'], ['1F03.0']], [], '1F03.0'],
  ['SP4', [['8B20'], ['5A11'], ['1F4Z']], [], '5A11'],
  ['SP5', [['1F4Z'], ['5A11']], [], '1F4Z'],
  ['SP6', [['CA40.Z']], ['1C62.Z'], '1C62.Z'],
  ['SP7', [['MC82.Z']], ['GB61.5'], 'GB61.5'],
  ['SP8', [['CA00', 'DB93.1']], [], 'DB93.1'],
  ['M1', [['8B20'], ['BA00.Z']], [], '8B20'],
  ['M2', [['GB61.Z', 'GB61.5']], [], 'GB61.5'],
  ['M4', [['NA07.Z'], ['PA61']], [], 'PA61/NA07.Z'],
])('step %s selects from %j and %j', async (step, part1, part2, code) => {
  const { editor } = await testEditor();
  const { doris } = await editor.onProcess(0, await certificateOf(editor, part1, part2));
  // The line break before the step and the colon after it make sure that the step heads a line of
  // the report. "M1" can't be satisfied by a longer step name or by a mention in running text.
  expect(doris.result).toMatchObject({ code, report: expect.stringContaining(`\n${step}: `) });
});

// The codes of a row all go on one line of Part 1. The sections are laid over the certificate of
// `certificateOf`.
test.each([
  [['NA07.Z'], {}, /BER-CE-1;NA07.Z/],
  [['CA40'], {}, /BER-CE-10;CA40/],
  [['JA43.Z'], {}, /does not fit the sex/],
  [['MG26'], {}, /Only ill-defined/],
  [['1F4Z'], { AdministrativeData: { Sex: 1 } }, /BER-CE-3/],
  [['1F4Z'], { AdministrativeData: { Sex: 1, DateBirth: '2026-02-01', DateDeath: '2026-01-01' } }, /BER-CE-5/],
  [['1F4Z'], { AdministrativeData: { Sex: 1, EstimatedAge: 'P3D' } }, /BER-CE-21/],
  [['PA61'], { MannerOfDeath: { MannerOfDeath: 3 } }, /No injury found.*PA61 - is inconsistent.*Assault/],
])('%j with %j is reported', async (codes, sections, finding) => {
  const { editor } = await testEditor();
  // The spread replaces whole sections, not single fields. A row with only `Sex` therefore has no
  // age at all, since the `EstimatedAge` from `certificateOf` goes with the old section.
  const { doris, codedit } = await editor.onProcess(0, { ...(await certificateOf(editor, [codes])), ...sections });
  // DORIS warnings and CoDEdit results are searched as one text, so a row doesn't say which of the
  // two reports the finding.
  expect(JSON.stringify([doris.result?.warning, codedit.result])).toMatch(finding);
});

// The condition has a text but no code. DORIS answers with a refusal, which is still a reply,
// while CoDEdit completes; with no cause there are no parts.
test('a certificate without any code is rejected', async () => {
  const certificate = { ICDVersion: 'ICD11', Part1: [{ Conditions: [{ Text: 'fever' }] }] };
  const reply = await (await testEditor()).editor.onProcess(0, certificate);
  expect(reply).toMatchObject({ doris: { status: 'rejected' }, codedit: { status: 'completed' }, ucod_parts: [] });
});

test.each([
  ['heart attack', 'BA41.Z'],
  ['postpartum hemorr', 'JA43.Z'],
  ['pneumonia', 'CA40.Z'],
  ['covid-19', 'RA01.0'],
])('a search for "%s" has %s among its first hits', async (query, code) => {
  // Only three hits are asked for, and the code may be any of them.
  const { items } = await (await testEditor()).editor.onTerms(query, 3);
  expect(items.map((item) => item.code)).toContain(code);
});
