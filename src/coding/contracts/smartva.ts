/*
 * Checks the two SmartVA replies, which share a case id and one of five run states; the status
 * reply adds the `can_run` flag.
 */
import type { Checked } from '../../lib/check';
import { checks } from './checks';

const { boolean, oneOf, shape, string } = checks;

/**
 * Exported because the workspace contract checks its `smartva_status` against the same states.
 */
export const smartvaState = oneOf('not_requested', 'queued', 'running', 'done', 'failed');
const run = shape({ va_sid: string, status: smartvaState });
const status = shape({ va_sid: string, status: smartvaState, can_run: boolean });

export type SmartvaRunState = Checked<typeof smartvaState>;
export type SmartvaRun = Checked<typeof run>;
export type SmartvaStatus = Checked<typeof status>;

export const parseSmartvaRun = (reply: unknown): SmartvaRun => run(reply, 'smartva.run');
export const parseSmartvaStatus = (reply: unknown): SmartvaStatus => status(reply, 'smartva.status');
