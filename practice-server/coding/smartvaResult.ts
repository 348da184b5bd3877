import { scoreInterview } from '@corvelle/practice-engines/smartva';
import type { SmartVaOptions } from '../../src/coding/smartvaOptions';
import { cleanSmartVaInput, createSmartVaRequest } from '../../src/engines/smartva/input';
import { projectSmartVaResult, type SmartVaProjection } from '../../src/engines/smartva/projection';
import type { Json } from '../checks';
import { SMARTVA_OPTIONS } from '../practice';

/** The workspace's `smartva` record for an interview, computed as a phone computes it. */
export const smartVaResultFor = (answers: Json, options: SmartVaOptions = SMARTVA_OPTIONS): SmartVaProjection =>
  projectSmartVaResult(scoreInterview(createSmartVaRequest(cleanSmartVaInput(answers, 'case'), options)));
