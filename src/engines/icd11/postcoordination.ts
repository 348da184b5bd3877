// What can be added to a stem code: its axes, and the options below one of them.
import { isRecord, isText } from '../../lib/guards';
import {
  listOf,
  MAX_LIST,
  MMS_ROOT,
  PostcoordinationError,
  type Reader,
  readEach,
  readOption,
  readStem,
  resource,
} from './guidanceReader';
import { WhoUnavailableError } from './whoEngineApi';
import { isRequiredAxis } from './whoText';

/** The chapter of extension codes. */
export const X_CHAPTER_URI = `${MMS_ROOT}/979408586`;

/**
 * Booleans are accepted as such or as text. Anything else, a missing field included, makes
 * `readAxis` reject the axis as incomplete.
 */
const FLAGS: unknown[] = [true, false, 'true', 'false'];
const MULTIPLE_VALUE_RULES: unknown[] = ['AllowAlways', 'NotAllowed', 'AllowedExceptFromSameBlock'];
/**
 * One letter followed by up to 63 letters or digits, so 64 characters at most. An empty id, as
 * left by a name that ends in a slash, fails.
 */
const AXIS_ID = /^[A-Za-z][A-Za-z0-9]{0,63}$/;

/**
 * Without a slash `lastIndexOf` gives -1, so the slice starts at 0 and the whole name is the id.
 */
const axisIdOf = (name: string) => name.slice(name.lastIndexOf('/') + 1);

/**
 * Splits the words where a small letter meets a capital, then lowers all but the first letter:
 * "hasCausingCondition" becomes "Has Causing Condition" or its like and ends as "Has causing
 * condition".
 */
function axisLabel(id: string): string {
  const words = id.replace(/([a-z])([A-Z])/g, '$1 $2');
  return words.charAt(0).toUpperCase() + words.slice(1).toLowerCase();
}

function instructionOf(id: string, required: boolean): string {
  if (!required) return 'use additional code, if desired';
  return id === 'hasCausingCondition' ? 'code also' : 'use additional code';
}

/**
 * Strict on purpose of the reply: one malformed axis throws, and that fails the whole
 * `postcoordination` call instead of leaving the axis out. Each scale entity is the root of its
 * own options, hence the same URI twice in `readOption`.
 */
async function readAxis(reader: Reader, entry: unknown) {
  if (!isRecord(entry)) throw new WhoUnavailableError('scale_malformed');
  const { axisName, scaleEntity, requiredPostcoordination, allowMultipleValues } = entry;
  const hasRules = FLAGS.includes(requiredPostcoordination) && MULTIPLE_VALUE_RULES.includes(allowMultipleValues);
  if (!isText(axisName) || !Array.isArray(scaleEntity) || !hasRules) throw new WhoUnavailableError('scale_incomplete');
  const id = axisIdOf(axisName);
  if (!AXIS_ID.test(id)) throw new WhoUnavailableError('axis_invalid');
  const required = isRequiredAxis(entry);
  return {
    id,
    label: axisLabel(id),
    required,
    instruction: instructionOf(id, required),
    allow_multiple: allowMultipleValues !== 'NotAllowed',
    allow_multiple_values: allowMultipleValues,
    options: await readEach(scaleEntity, (uri) => readOption(reader, uri, uri)),
    subtree_uris: scaleEntity.slice(0, MAX_LIST),
    truncated: scaleEntity.length > MAX_LIST,
  };
}

export async function postcoordination(reader: Reader, code: unknown) {
  const { stem, entity } = await readStem(reader, code);
  const scale = listOf(entity.postcoordinationScale, 'scale_malformed');
  // Too many axes is an error, not a cut list, which is why `truncated` below can be a constant
  // false. Within one axis, a long list of options is cut and flagged instead.
  if (scale.length > MAX_LIST) {
    throw new PostcoordinationError('GUIDANCE_LIMIT', 'WHO returned too many postcoordination axes.', 503);
  }
  // Extension codes start with X and can't take further extensions here, nor can an entity that
  // isn't a category, so both get null.
  const takesExtensions = entity.classKind === 'category' && !stem.code.startsWith('X');
  return {
    stem,
    axes: await readEach(scale, (entry) => readAxis(reader, entry)),
    other_postcoordination: takesExtensions ? { subtree_uris: [X_CHAPTER_URI] } : null,
    truncated: false,
  };
}

/** Climbs from `start` to the root of the axis under which it lies. */
async function axisRootOf(reader: Reader, start: unknown, roots: unknown[]): Promise<unknown> {
  let uri = start;
  // The bound on steps ends the climb even if the parents form a loop.
  for (let steps = 0; steps < MAX_LIST; steps++) {
    resource(uri);
    // Tested before the first climb, so a start that is itself a root is returned at once.
    if (roots.includes(uri)) return uri;
    // Only the first parent is followed. An empty list leaves `uri` undefined, which ends the
    // climb in INVALID_PARENT, as does reaching the top of the linearization.
    [uri] = listOf((await reader.entity(uri)).parent);
    if (uri === undefined || uri === MMS_ROOT) break;
  }
  throw new PostcoordinationError('INVALID_PARENT', 'Parent is outside the selected axis.');
}

export async function postcoordinationOptions(reader: Reader, stemCode: unknown, axisId: unknown, parentUri: unknown) {
  const { stem, entity } = await readStem(reader, stemCode);
  // `axisId` is compared with the short id that `readAxis` hands out, not with the full axis name.
  // Entries that aren't records are passed over here instead of throwing.
  const axis = listOf(entity.postcoordinationScale, 'scale_malformed')
    .slice(0, MAX_LIST)
    .filter(isRecord)
    .find(({ axisName }) => isText(axisName) && axisIdOf(axisName) === axisId);
  if (!axis) throw new PostcoordinationError('INVALID_AXIS', 'This axis is not available for the stem.');
  // Must come before the children are read: it proves that the parent lies under this axis, and it
  // gives the root that each option is read with.
  const root = await axisRootOf(reader, parentUri, listOf(axis.scaleEntity, 'axis_roots_malformed'));
  const children = listOf((await reader.entity(parentUri)).child, 'option_children_malformed');
  return {
    stem,
    axis_id: axisId,
    parent_uri: parentUri,
    items: await readEach(children, (uri) => readOption(reader, uri, root)),
    truncated: children.length > MAX_LIST,
  };
}
