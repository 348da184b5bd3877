// The browser front end's way to print. Only its .web files import this.

/** Shows the browser's print dialog for a page that is not on screen. */
export function showPrintDialog(html: string): Promise<void> {
  return new Promise((resolve, reject) => {
    const frame = document.createElement('iframe');
    frame.setAttribute('sandbox', 'allow-same-origin allow-modals');
    frame.setAttribute('aria-hidden', 'true');
    frame.tabIndex = -1;
    // Some browsers print nothing of a frame that is not displayed.
    frame.style.cssText = 'position:fixed;width:0;height:0;border:0';
    frame.onload = () => {
      try {
        frame.contentWindow?.addEventListener('afterprint', () => setTimeout(() => frame.remove()));
        frame.contentWindow?.print();
        resolve();
      } catch (error) {
        frame.remove();
        reject(error);
      }
    };
    frame.srcdoc = html;
    document.body.append(frame);
  });
}
