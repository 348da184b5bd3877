/** With its "?", or empty. Parameters without a value are left out; the others keep their order. */
export function queryString(parameters: Readonly<Record<string, string | false | null | undefined>>): string {
  const set = Object.entries(parameters).filter((entry): entry is [string, string] => Boolean(entry[1]));
  return set.length > 0 ? `?${new URLSearchParams(set)}` : '';
}
