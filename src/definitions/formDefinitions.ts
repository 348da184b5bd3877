// Downloads a project's questionnaire definition and trusts it only when its text is the one that was announced.
import type { Expression, InstrumentDefinition } from '@corvelle/quellform/surface';
import { isRecord } from '../lib/guards';
import { isDefinitionHash } from '../model/draft';
import { sha256Hex } from '../platform/crypto';
import type { RawReply } from '../server/api';
import {
  assertIdentity,
  type DefinitionIdentity,
  FormDefinitionError,
  isDamaged,
  sameIdentity,
} from './definitionIdentity';
import { loadWhoCoreRuntime } from './whoCoreRuntime';

export { FormDefinitionError, loadWhoCoreRuntime };

export interface VerifiedDefinition {
  readonly identity: DefinitionIdentity;
  readonly etag: string | null;
  readonly engineVersion: number;
  /** Exactly as it was received. */
  readonly rawJson: string;
  readonly definition: InstrumentDefinition;
}

export interface DefinitionDownload {
  kind: 'downloaded' | 'not-modified';
  value: VerifiedDefinition;
}

export type DefinitionRequest = (
  path: string,
  options: { ifNoneMatch?: string },
) => Promise<Pick<RawReply, 'status' | 'body'> & { headers: Pick<RawReply['headers'], 'etag' | 'definitionSha256'> }>;

type Reply = Awaited<ReturnType<DefinitionRequest>>;

const NODE_MEMBERS: Record<string, string[]> = {
  literal: ['value'],
  reference: ['name'],
  unary: ['operator', 'operand'],
  binary: ['operator', 'left', 'right'],
  call: ['name', 'arguments'],
};

/** Drops what a server adds to the nodes of an expression's tree: the engine compares trees member by member. */
function normalizeAstNode(node: unknown): unknown {
  if (Array.isArray(node)) return node.map(normalizeAstNode);
  if (!isRecord(node) || typeof node.type !== 'string' || !Object.hasOwn(NODE_MEMBERS, node.type)) return node;
  const members = NODE_MEMBERS[node.type] ?? [];
  return {
    type: node.type,
    ...Object.fromEntries(
      members
        .filter((name) => name in node)
        .map((name) => [name, name === 'value' ? node[name] : normalizeAstNode(node[name])]),
    ),
  };
}

type Carrier = { [Member in 'relevant' | 'constraint' | 'calculation']?: Expression };

function normalizeMembers(record: Carrier): void {
  for (const member of ['relevant', 'constraint', 'calculation'] as const) {
    const expression = record[member];
    if (expression?.ast) record[member] = { ...expression, ast: normalizeAstNode(expression.ast) as never };
  }
}

function normalizeDefinitionAsts({ sections, questions }: InstrumentDefinition): void {
  for (const section of sections) normalizeMembers(section);
  for (const question of questions) {
    normalizeMembers(question);
    if (question.validation?.constraint?.ast) {
      question.validation = { ...question.validation };
      normalizeMembers(question.validation);
    }
  }
}

function parsedDefinition(rawJson: string): InstrumentDefinition {
  let value: unknown;
  try {
    value = JSON.parse(rawJson);
  } catch {
    throw new FormDefinitionError('invalid_definition');
  }
  const whole =
    isRecord(value) &&
    typeof value.id === 'string' &&
    value.id.trim() !== '' &&
    Array.isArray(value.sections) &&
    Array.isArray(value.questions);
  if (!whole) throw new FormDefinitionError('invalid_definition');
  return value as unknown as InstrumentDefinition;
}

export async function verifyAndCompileDefinition({
  rawJson,
  identity,
  responseSha256,
  etag,
}: {
  rawJson: string;
  identity: DefinitionIdentity;
  /** The digest that the source vouches for. */
  responseSha256: string | null | undefined;
  etag?: string | null | undefined;
}): Promise<VerifiedDefinition> {
  assertIdentity(identity);
  const vouched = typeof rawJson === 'string' && isDefinitionHash(responseSha256) && responseSha256 === identity.sha256;
  if (!vouched || (await sha256Hex(rawJson)) !== identity.sha256) {
    throw new FormDefinitionError('definition_hash_mismatch');
  }
  const definition = parsedDefinition(rawJson);
  if (definition.version !== identity.composedVersion) throw new FormDefinitionError('definition_version_mismatch');
  const { engineVersion } = definition;
  if (!Number.isInteger(engineVersion) || Number(engineVersion) < 1)
    throw new FormDefinitionError('invalid_definition');
  const { ENGINE_VERSION, compileInstrumentDefinition } = await loadWhoCoreRuntime();
  if (Number(engineVersion) > ENGINE_VERSION) throw new FormDefinitionError('incompatible_engine');
  try {
    normalizeDefinitionAsts(definition);
    compileInstrumentDefinition(definition);
  } catch {
    throw new FormDefinitionError('invalid_definition');
  }
  return Object.freeze({
    identity: Object.freeze({ ...identity }),
    etag: etag ?? null,
    engineVersion: Number(engineVersion),
    rawJson,
    definition,
  });
}

export const verifyAgain = ({ rawJson, identity, etag }: VerifiedDefinition): Promise<VerifiedDefinition> =>
  verifyAndCompileDefinition({ rawJson, identity, responseSha256: identity.sha256, etag });

/** Asks with the tag of a copy at hand; a "not modified" that nobody can use is asked once more without it. */
export async function requestDefinition(
  request: DefinitionRequest,
  path: string,
  copy: VerifiedDefinition | undefined,
): Promise<{ reply: Reply; unchanged: boolean }> {
  const reply = await request(path, copy?.etag ? { ifNoneMatch: copy.etag } : {});
  if (reply.status !== 304) return { reply, unchanged: false };
  if (copy) return { reply, unchanged: true };
  return { reply: await request(path, {}), unchanged: false };
}

export async function readDownload(reply: Reply, identity: DefinitionIdentity): Promise<VerifiedDefinition> {
  if (reply.status !== 200 || reply.body === null) throw new FormDefinitionError('invalid_definition');
  return verifyAndCompileDefinition({
    rawJson: reply.body,
    identity,
    responseSha256: reply.headers.definitionSha256,
    etag: reply.headers.etag,
  });
}

export const definitionPath = ({ instrumentCode, projectId }: DefinitionIdentity): string =>
  `/api/v1/instruments/${encodeURIComponent(instrumentCode)}/definition?project_id=${encodeURIComponent(projectId)}`;

export async function downloadCurrentDefinition({
  identity,
  cached,
  request,
}: {
  identity: DefinitionIdentity;
  cached?: VerifiedDefinition | undefined;
  request: DefinitionRequest;
}): Promise<DefinitionDownload> {
  assertIdentity(identity);
  let copy: VerifiedDefinition | undefined;
  if (cached && sameIdentity(cached.identity, identity)) {
    try {
      copy = await verifyAgain(cached);
    } catch (error) {
      if (!isDamaged(error)) throw error;
    }
  }
  const { reply, unchanged } = await requestDefinition(request, definitionPath(identity), copy);
  if (!unchanged || !copy) return { kind: 'downloaded', value: await readDownload(reply, identity) };
  const { definitionSha256, etag } = reply.headers;
  if ((definitionSha256 && definitionSha256 !== identity.sha256) || (etag && copy.etag && etag !== copy.etag)) {
    throw new FormDefinitionError('definition_hash_mismatch');
  }
  return { kind: 'not-modified', value: copy };
}
