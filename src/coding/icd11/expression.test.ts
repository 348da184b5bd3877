/*
 * Checks how chosen axis values become an ICD-11 expression and how broken guidance replies are
 * refused. The small builders below make options and axes with only the members a case needs. They
 * feed toggleOption, buildExpression and requiredSatisfied, while the last table passes damaged
 * replies to the parsers and compares the whole error message.
 */
import { buildExpression, CAUSING_AXIS, requiredSatisfied, toggleOption } from './expression';
import {
  type AxisRule,
  type DorisAxis,
  parseDorisDetails,
  parseDorisHierarchy,
  parseDorisPostcoordination,
  parseDorisRelated,
} from './guidanceReplies';

const value = (code: string, more = {}) => ({
  code,
  title: code,
  uri: code.toLowerCase(),
  has_children: false,
  ...more,
});
/**
 * The defaults give an optional axis that takes several values, so a case names only what it
 * changes.
 */
const axis = (id: string, allow_multiple_values: AxisRule = 'AllowAlways', required = false): DorisAxis => ({
  ...{ id, label: id, required, allow_multiple_values },
  ...{ options: [], subtree_uris: [], truncated: false },
});
const stem = value('S');

// With A and B chosen, a free axis appends C and drops A when it is pressed again. Under the block
// rule C takes A's place, giving CB and not BC, because A shares its block.
test.each<[AxisRule, string, string]>([
  ['AllowAlways', 'C', 'ABC'],
  ['AllowAlways', 'A', 'B'],
  ['NotAllowed', 'B', 'B'],
  ['AllowedExceptFromSameBlock', 'C', 'CB'],
  ['AllowedExceptFromSameBlock', 'D', 'ABD'],
])('under %s, choosing %s beside A and B leaves %s', (rule, code, left) => {
  // Spreading false adds nothing, so B and D get no block_uri and can't displace a value.
  const option = (name: string) => value(name, 'AC'.includes(name) && { block_uri: 'block' });
  const chosen = toggleOption(axis('a', rule), [option('A'), option('B')], option(code));
  expect(chosen.map((each) => each.code).join('')).toBe(left);
});

// Row one shows the extension X1 moving ahead of A. In row two A&X2 splits together with its URI,
// and the repeated stem S adds a title but no code. In row three one URI stands for two codes, so
// it is written once, at A.
test.each([
  [[value('A'), value('X1')], 'S&X1/A', 's & x1 / a', 'S; X1; A'],
  [[value('A&X2', { uri: 'w/a & w/x2' }), value('S')], 'S/A&X2', 's / w/a & w/x2', 'S; A&X2; S'],
  [[value('A/B', { uri: 'w/whole' })], 'S/A/B', 's / w/whole', 'S; A/B'],
])('an expression is built of %j', (values, code, uri, title) => {
  expect(buildExpression(stem, [axis('a')], { a: values }, null, false)).toEqual({ code, uri, title });
});

test('"not known" stands in for a causing condition and for nothing else', () => {
  const causing = [axis(CAUSING_AXIS, 'AllowAlways', true)];
  expect([false, true].map((notKnown) => requiredSatisfied(causing, {}, notKnown))).toEqual([false, true]);
  expect(requiredSatisfied([axis('side', 'NotAllowed', true)], {}, true)).toBe(false);
  expect(buildExpression(stem, causing, {}, null, true).causingUnknown).toBe(true);
  // A chosen cause outweighs the "not known" tick, so the flag is left out altogether.
  expect(buildExpression(stem, causing, { [CAUSING_AXIS]: [value('A')] }, null, true).causingUnknown).toBeUndefined();
});

const axes = { stem, axes: [], other_postcoordination: null, truncated: false };
/**
 * The related lists are absent here too, yet the children fault is the one reported, because the
 * parser reads the lists in order.
 */
const tree = { selected: stem, ancestors: [], siblings: [] };

test.each([
  [parseDorisPostcoordination, { ...axes, other_postcoordination: undefined }, 'response: other_postcoordination'],
  [parseDorisPostcoordination, { ...axes, axes: [{ allow_multiple_values: 'Some' }] }, 'axis rule.'],
  [
    parseDorisPostcoordination,
    { ...axes, axes: [{ ...axis('a'), subtree_uris: [1] }] },
    'response: axes[0].subtree_uris',
  ],
  [parseDorisHierarchy, { ...tree, children: [{ code: '', title: '' }] }, 'response: children[0].uri'],
  [parseDorisRelated, { terms: [], truncated: false }, 'response: composite'],
  [parseDorisDetails, { exclusions: [{ code: 'A' }] }, 'response: exclusions[0].title'],
  [parseDorisDetails, { schema_version: 2 }, 'details response.'],
])('a broken guidance reply is refused (%#)', (parse, reply, fault) => {
  // The reply is spread last, so a row can replace the schema version, as the final one does with
  // 2.
  expect(() => parse({ schema_version: 1, ...reply })).toThrow(new Error(`Invalid DORIS ${fault}`));
});
