/** How a device's platform code is shown. */
export function platformLabel(code: string | null | undefined): string {
  const lower = code?.toLowerCase();
  return lower === 'ios' ? 'iOS' : lower === 'android' ? 'Android' : (code ?? '');
}
