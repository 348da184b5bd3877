/*
 * Checks the rules of a revision without a screen or a server: the setup from envelope, config and
 * project, the reasons and outcomes, the wording of failures, the snapshot and the memory store.
 * The cases share one test draft with id 'd' and one small project, and spread them into variants
 * instead of changing them.
 */
import { createHash } from 'node:crypto';
import { FormDefinitionError } from '../../definitions/definitionIdentity';
import { PinnedDefinitionError } from '../../model/draft';
import { ApiError, OfflineError, SignInRequiredError } from '../../model/errors';
import { testDraft } from '../../testing/testStore';
import { RevisionMemoryStore } from './revisionMemoryStore';
import { attentionMessage, loadFailureMessage } from './revisionMessages';
import { reasonFits, reasonsFor, revisionOutcome } from './revisionReasons';
import { configForRevision, isPrefill, normalizeEnvelope } from './revisionRules';
import { createRevisionSnapshot } from './revisionSnapshot';

const envelope = testDraft('d');
const languages = (...codes: string[]) => codes.map((code) => ({ code, label: code }));
/**
 * The default locale 'mr' is not among the available ones, so the test below expects 'ta', the
 * first available, with its version 9.
 */
const project = {
  project_id: 'P',
  form_options: {
    available_locales: languages('ta', 'hi'),
    default_locale: 'mr',
    translation_versions: { ta: 9, hi: 8 },
  },
};

test('the language comes from the interview, else from what the phone remembers, else from the project', () => {
  const config = { locale: 'en', translationVersion: 2 };
  // Version 0 is a real version: it must win over the remembered 2, which a check for truthiness
  // would get wrong.
  const own = { ...envelope, locale: 'hi', translation_version: 0 };
  expect(configForRevision({ envelope: own, config }, project)).toMatchObject({ locale: 'hi', translationVersion: 0 });
  expect(configForRevision({ envelope, config }, project)).toMatchObject(config);
  expect(configForRevision({ envelope }, project)).toMatchObject({ locale: 'ta', translationVersion: 9 });
  expect(() => configForRevision({ envelope, config: { locale: '' } }, project)).toThrow('revision_locale_unavailable');
  expect(() => configForRevision({ envelope, config: { projectId: 'Q' } }, project)).toThrow(
    'revision_project_mismatch',
  );
});

test('an envelope is completed for its own instrument, and refused by another', () => {
  const instrument = { id: 'va_who_2022', version: '7', sections: [{ name: 'first' }] };
  expect(normalizeEnvelope({ ...envelope, instrumentVersion: '', currentSection: '' }, instrument)).toMatchObject({
    instrumentVersion: '7',
    currentSection: 'first',
  });
  // One filled-in field among formVersion, instrumentId and instrumentVersion that differs from
  // the instrument's own is enough to throw.
  expect(() => normalizeEnvelope(envelope, instrument)).toThrow('revision_instrument_mismatch');
  // Every part may be absent, so {} passes. A list is no record of answers, and 1 is no question
  // name.
  expect([{}, { answers: [] }, { lockedQuestionNames: [1] }].map(isPrefill)).toEqual([true, false, false]);
});

// finish_partial fits exactly when a partial interview is now completed. A null outcome counts as
// partial and 'refused' does not, so the last row is false although the interview ends as
// completed.
test.each([
  ['finish_partial', 'partially_completed', 'completed', true],
  ['finish_partial', null, 'completed', true],
  ['more_information', 'respondent_unavailable', 'completed', false],
  ['finish_partial', 'partially_completed', 'partially_completed', false],
  ['more_information', 'partially_completed', 'refused', true],
  ['finish_partial', 'refused', 'completed', false],
] as const)('%s for an interview that was %s and is %s now: %s', (reason, before, now, fits) => {
  expect(reasonFits(reason, before, now)).toBe(fits);
});

test('only a partial interview can be finished', () => {
  // Null counts as partial and gets all four reasons; 'completed' loses finish_partial and keeps
  // three.
  expect([null, 'completed'].map((outcome) => reasonsFor(outcome).length)).toEqual([4, 3]);
});

// Consent is trimmed and lowercased, so ' No ' means refused even when the answers are not valid.
// Valid answers without consent claim nothing, and answers that are not valid may keep a partial
// outcome but never claim 'completed'.
test.each([
  [{ Id10013: ' No ' }, false, 'refused'],
  [{}, true, undefined],
  [{ Id10013: 'yes', interview_outcome: 'partially_completed' }, true, 'completed'],
  [{ interview_outcome: 'completed' }, false, undefined],
  [{ interview_outcome: 'respondent_unavailable' }, false, 'respondent_unavailable'],
])('%j, valid: %s, may claim %s', (data, valid, outcome) => {
  expect(revisionOutcome(data, valid)).toBe(outcome);
});

// The two 404 rows differ only in the code, which must lead to a text of its own. The end of a
// session is worded without the retry line; other errors without a key get that line, followed by
// the last line of their own text.
test.each([
  [new FormDefinitionError('incompatible_engine'), /^Update the app/],
  [new PinnedDefinitionError('unknown_saved_definition'), /original form is unavailable/],
  [new ApiError(404, 'case_closed'), /^This case is closed/],
  [new ApiError(404), /has been superseded/],
  [new SignInRequiredError(), /^(?!Retry)/],
  [new OfflineError(), /^Retry revision\nCould not reach the server/],
  [new Error('revision_conflict'), /^Retry revision\nRef: [^\n]+$/],
])('%s is worded as %s', (error, text) => {
  expect(loadFailureMessage(error)).toMatch(text);
});

test('a refusal without words of its own asks for a retry', () => {
  // Neither null nor an unknown code has a key, so both fall through to revisionRetry.
  expect([null, 'revision_rejected'].map(attentionMessage)).toEqual(['Retry revision', 'Retry revision']);
  expect(attentionMessage('invalid_definition_pin')).toMatch(/damaged/);
});

test('a snapshot hashes the very text that it sends, without the national id', async () => {
  const { answersJson, answersSha256, draft } = await createRevisionSnapshot({
    vaSid: 'v',
    reasonCode: 'supervisor_correction',
    data: { Id10017: 'गिरिजा', Id10073: '1234567' },
    completion: { valid: true, issues: [] },
    draft: { ...envelope, definitionExtensions: [] },
    generation: 0,
  });
  // Only the last three digits of the national id survive. The Devanagari name makes the hash
  // depend on the encoding, so it would show a digest that is not taken over UTF-8.
  expect(answersJson).toBe('{"Id10017":"गिरिजा","Id10073":"XXXXXXXXX567"}');
  expect(answersSha256).toBe(createHash('sha256').update(answersJson).digest('hex'));
  // Absent fields leave no key behind, while an empty extension list is truthy and stays.
  expect(Object.keys(draft)).toEqual(['completedAt', 'instrumentVersion', 'definitionExtensions']);
});

test('the memory store keeps what the form would drop', () => {
  const kept = {
    startedAt: 's',
    locale: 'en',
    translation_version: 0,
    definitionSha256: 'h',
    definitionExtensions: [],
  };
  const store = new RevisionMemoryStore({ ...envelope, ...kept });
  // Only the answers of this save may arrive; its version and start lose to the retained ones. The
  // next save has another id and must change nothing.
  store.save({ ...testDraft('d', { a: 1 }), instrumentVersion: 'other', startedAt: 'later' });
  store.save(testDraft('another', { a: 2 }));
  expect(store.load('d')).toEqual({ ...envelope, ...kept, data: { a: 1 } });
  store.setLocaleMetadata('hi', 3);
  store.save({ ...envelope, locale: 'en' });
  expect(store.getCurrent()).toMatchObject({ locale: 'hi', translation_version: 3 });
  store.remove('d');
  // A save after the removal must not revive the draft.
  store.save(envelope);
  expect(store.getCurrent()).toBeUndefined();
});
