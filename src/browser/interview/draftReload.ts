/** The page's address with nothing but the draft in its query, so that loading it reopens this very draft. */
export function draftReloadUrl(currentUrl: string, draftId: string): string {
  const url = new URL(currentUrl);
  url.search = `draftId=${encodeURIComponent(draftId)}`;
  url.hash = '';
  return url.href;
}
