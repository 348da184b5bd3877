/*
 * Runs the practice DORIS calls directly, without a web server. `ask` sends one call for case-1,
 * and `processedSave` turns the reply of a `process` call into the fields that a save carries.
 * `verifyProcessing` then gets that save, either intact or with one field changed. The last test
 * stands apart and gives made-up answers straight to the SmartVA ranking.
 */
import { parseDorisProcess } from '../../src/coding/contracts/doris';
import { CHECK_CERTIFICATE } from '../../src/engines/icd11/demoExamples';
import { answerDoris, verifyProcessing } from './doris';
import { smartVaResultFor } from './smartvaResult';

const ask = (endpoint: string, fields: object) => answerDoris(endpoint, { schema_version: 1, ...fields }, 'case-1');

/**
 * The reply names its fields differently from a save, so each one is mapped here. Revision 3 is an
 * arbitrary marker that must come back in the fresh results.
 */
async function processedSave() {
  const { body } = await ask('process', { role: 'coder', client_revision: 3, certificate: CHECK_CERTIFICATE });
  const reply = parseDorisProcess(body);
  return {
    doris_certificate: reply.certificate,
    doris_result: reply.doris,
    codedit_result: reply.codedit,
    doris_process_token: reply.process_token,
    doris_result_digest: reply.result_digest,
    doris_client_revision: reply.client_revision,
  };
}

// The `terms` row fails because `cursor` is not among the accepted fields. The `process` row has
// all its fields but a role that is neither coder nor reviewer.
test.each([
  ['terms', { query: 'malaria', cursor: 'x' }, 'The terminology request is invalid.'],
  ['codeinfo', { code: 'ZZ99' }, 'Select a valid ICD-11 code.'],
  [
    'process',
    { role: 'admin', client_revision: 0, certificate: CHECK_CERTIFICATE },
    'The DORIS process request is invalid.',
  ],
  ['details', {}, 'The ICD-11 guidance request is invalid.'],
])('%s refuses in the DORIS envelope', async (endpoint, fields, message) => {
  expect(await ask(endpoint, fields)).toMatchObject({ status: 422, body: { schema_version: 1, error: { message } } });
});

test('a save passes with the processing of its own certificate and case', async () => {
  expect(await verifyProcessing('case-1', await processedSave())).toMatchObject({ ok: true });
  // The case id is hashed into the process token, so the same certificate gives another token
  // under case-2.
  expect(await verifyProcessing('case-2', await processedSave())).toMatchObject({ ok: false, status: 409 });
});

// The first change alters what is processed. The other two keep the certificate and alter what is
// claimed about it.
test.each([
  { doris_certificate: { ...CHECK_CERTIFICATE, Part2: null } },
  { doris_result: { status: 'completed', result: { code: '1F4Z' } } },
  { doris_result_digest: 'a'.repeat(64) },
])('a save with another %o gets fresh results to confirm', async (change) => {
  expect(await verifyProcessing('case-1', { ...(await processedSave()), ...change })).toMatchObject({
    status: 409,
    body: {
      code: 'DORIS_CERTIFICATE_CHANGED',
      processing: { client_revision: 3, doris: { result: { code: 'BA41.Z' } } },
    },
  });
});

// The list follows the rank, and a cause without an ICD-11 code stays in it with null.
test('SmartVA ranks causes from the answers, and has no result without an age', () => {
  const { causes } = smartVaResultFor({
    age_adult: 70,
    Id10019: 'female',
    Id10259: 'yes',
    Id10141: 'yes',
    Id10174: 'yes',
  });
  expect(causes.map(({ icd11 }) => icd11)).toEqual(['8B20', 'BA4Z', null]);
  expect(smartVaResultFor({ Id10019: 'female' }).no_result).toBe(true);
});
