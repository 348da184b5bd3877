/*
 * Prepares what the builder starts from: the postcoordination axes of a stem, with the codes
 * already known sorted onto them. Codes that an axis lists are chosen there. The rest are looked
 * up, and go to the axis that takes stem codes or, for the first extension code, to `other`.
 */
import { type ChosenValues, isExtension } from '../../coding/icd11/expression';
import {
  type DorisOption,
  type DorisPostcoordination,
  type PickerItem,
  parseDorisPostcoordination,
} from '../../coding/icd11/guidanceReplies';
import type { Post } from './usePost';

export interface LoadedBuild {
  data: DorisPostcoordination;
  selected: ChosenValues;
  /** The one extension code outside the axes. */
  other: DorisOption | null;
}

export const optionOf = ({ code, title, uri }: PickerItem): DorisOption => ({ code, title, uri, has_children: false });

/** The stem's axes, with the codes of `preselect` chosen. A code that can't be placed is dropped. */
export async function loadBuild(post: Post, stemCode: string, preselect: readonly string[]): Promise<LoadedBuild> {
  const data = parseDorisPostcoordination(await post('postcoordination', { code: stemCode }));
  const codes = [...new Set(preselect)].filter(Boolean);
  // A code listed by two axes is chosen in both.
  const selected = Object.fromEntries(
    data.axes.map(({ id, options }) => [id, codes.flatMap((code) => options.filter((option) => option.code === code))]),
  );
  const listed = new Set(data.axes.flatMap(({ options }) => options.map(({ code }) => code)));
  // A failed lookup becomes undefined, so that one unknown code doesn't reject the whole load.
  const lookups = await Promise.all(
    codes.filter((code) => !listed.has(code)).map((code) => post('codeinfo', { code }).catch(() => undefined)),
  );
  const found = lookups.flatMap((reply) => (reply?.item.code && reply.item.uri ? [optionOf(reply.item)] : []));

  // The first axis offering a code that is no extension is taken as the one for stem codes.
  // Without such an axis `stems` is undefined and the pushes below do nothing.
  const stemAxis = data.axes.find(({ options }) => options.some(({ code }) => code && !isExtension(code)));
  const stems = stemAxis && selected[stemAxis.id];
  for (const option of found) {
    if (!isExtension(option.code) && !stems?.some(({ code }) => code === option.code)) stems?.push(option);
  }
  return { data, selected, other: found.find(({ code }) => isExtension(code)) ?? null };
}
