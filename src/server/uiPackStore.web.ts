/** The server's language lists and packs in local storage. They can be fetched again, so a failure is ignored. */
const keyOf = (stem: string) => `tamsel.uiPack.${stem}`;

export async function readStoredPack(stem: string): Promise<unknown> {
  try {
    return JSON.parse(localStorage.getItem(keyOf(stem)) ?? '');
  } catch {
    return undefined;
  }
}

export async function writeStoredPack(stem: string, value: unknown): Promise<void> {
  try {
    localStorage.setItem(keyOf(stem), JSON.stringify(value));
  } catch {
    // The pack is in force all the same, and is fetched again next time.
  }
}
