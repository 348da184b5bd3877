// What a page has of the phone's dialogs. It asks its questions in dialogs of its own, and has no files or settings.

/** Where the browser has no share sheet, the text goes to the clipboard. */
export async function shareText(message: string, title?: string): Promise<void> {
  if (navigator.share) await navigator.share({ text: message, ...(title !== undefined && { title }) });
  else await navigator.clipboard.writeText(message);
}

/** A web address opens in a new tab, so that the work in this one stays. */
export async function openAddress(url: string): Promise<void> {
  window.open(url, /^https?:/.test(url) ? '_blank' : '_self', 'noopener,noreferrer');
}
