/** For work whose failure doesn't matter, such as a write to a browser's storage; undefined when it throws. */
export function quietly<Result>(work: () => Result): Result | undefined {
  try {
    return work();
  } catch {
    return undefined;
  }
}
