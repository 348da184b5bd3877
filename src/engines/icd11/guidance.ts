// The five kinds of guidance that the ICD-11 picker asks for, answered from the engine's data.
import { isRecord, isText, type JsonObject } from '../../lib/guards';
import { type EngineClock, engineClock } from '../nativeEngine';
import { codeDetails, hierarchy, relatedTerms } from './codeContext';
import { createReader, PostcoordinationError, type Reader } from './guidanceReader';
import { assertNoPiiInText } from './piiBoundary';
import { postcoordination, postcoordinationOptions } from './postcoordination';
import { WHO_RELEASE, type WhoEngineApi } from './whoEngineApi';

export const GUIDANCE_ENDPOINTS = [
  'postcoordination',
  'postcoordination-options',
  'hierarchy',
  'related',
  'details',
] as const;

export type GuidanceEndpoint = (typeof GUIDANCE_ENDPOINTS)[number];

export const INVALID_GUIDANCE_REQUEST = 'The ICD-11 guidance request is invalid.';
const MAX_RUNNING = 2;

/** The request's fields besides `schema_version`, and what they are passed to in this order. */
const ENDPOINTS: Record<GuidanceEndpoint, [string[], (reader: Reader, ...fields: unknown[]) => Promise<JsonObject>]> = {
  postcoordination: [['code'], postcoordination],
  'postcoordination-options': [['stem_code', 'axis_id', 'parent_uri'], postcoordinationOptions],
  hierarchy: [['code'], hierarchy],
  related: [['code', 'chapter'], relatedTerms],
  details: [['code'], codeDetails],
};

/** Whether a request holds `schema_version` 1, these fields and nothing else. */
export const hasExactly = (body: unknown, fields: readonly string[]): body is JsonObject =>
  isRecord(body) &&
  body.schema_version === 1 &&
  Object.keys(body).length === fields.length + 1 &&
  fields.every((name) => name in body);

/**
 * The count of running requests belongs to the returned object, so the limit holds only among
 * callers that share it.
 */
export function createGuidance(api: WhoEngineApi, { now = engineClock }: { now?: EngineClock } = {}) {
  let running = 0;
  return {
    async answer(endpoint: GuidanceEndpoint, body: unknown): Promise<JsonObject> {
      const [fields, run] = ENDPOINTS[endpoint];
      // Form and personal data are checked before a place is taken, so a request refused for
      // either never counts as running. One unknown key is enough: `code` and `more` beside
      // `schema_version` make three keys where two are expected.
      if (!hasExactly(body, fields)) throw new PostcoordinationError('INVALID_INPUT', INVALID_GUIDANCE_REQUEST);
      for (const name of fields) if (isText(body[name])) assertNoPiiInText(body[name], name);
      if (running >= MAX_RUNNING) throw new PostcoordinationError('GUIDANCE_BUSY', 'WHO guidance is busy.', 429);
      // Nothing is awaited between the check and this line, so two requests can't both take the
      // last place.
      running++;
      try {
        // A new reader for each request gives each its own deadline and count of reads. The values
        // are passed on unchecked, in the order of the field names.
        const reply = await run(createReader(api, now), ...fields.map((name) => body[name]));
        return { schema_version: 1, release: WHO_RELEASE, ...reply };
      } finally {
        // Runs after a failure too. Otherwise two failed requests would leave every later one
        // refused as busy.
        running--;
      }
    },
  };
}
