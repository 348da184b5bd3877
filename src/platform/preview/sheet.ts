// What the phone renders over the app: alerts, prompts, pickers. Plain elements, so that the app's own code has no part
// in them and a person or a test can press their buttons.

export interface SheetButton<T> {
  label: string;
  value: T;
  strong?: boolean;
}

const css = `
.phone-sheet { position: fixed; inset: 0; z-index: 10000; display: flex; align-items: center; justify-content: center;
  background: rgb(0 0 0 / .5); font: 16px/1.45 system-ui, sans-serif; }
.phone-sheet > div { background: #fff; color: #1b1f22; border-radius: 24px; padding: 22px; margin: 24px; max-width: 340px;
  width: 100%; max-height: 85%; overflow: auto; box-sizing: border-box; }
.phone-sheet h2 { font-size: 19px; font-weight: 600; margin: 0 0 10px; }
.phone-sheet p { margin: 0 0 14px; white-space: pre-wrap; }
.phone-sheet img, .phone-sheet input { max-width: 100%; border-radius: 10px; margin-bottom: 14px; font: inherit; }
.phone-sheet footer { display: flex; flex-wrap: wrap; justify-content: flex-end; gap: 4px; }
.phone-sheet button { font: inherit; font-weight: 600; color: #1d5a66; background: none; border: 0; border-radius: 18px;
  min-height: 44px; padding: 8px 14px; cursor: pointer; }
.phone-sheet button.strong { background: #1d5a66; color: #fff; }
@media (prefers-color-scheme: dark) {
  .phone-sheet > div { background: #20262b; color: #e8edf0; }
  .phone-sheet button { color: #8fc7dd; }
  .phone-sheet button.strong { background: #8fc7dd; color: #10242b; }
}
`;

/** Shows one sheet and gives the value of the pressed button; `outside` is what a press beside the sheet means. */
export function showSheet<T>(
  title: string,
  text: string,
  buttons: SheetButton<T>[],
  { content, outside }: { content?: HTMLElement; outside?: { value: T } } = {},
): Promise<T> {
  if (!document.getElementById('phone-sheet-style')) {
    const style = document.createElement('style');
    style.id = 'phone-sheet-style';
    style.textContent = css;
    document.head.append(style);
  }
  return new Promise((resolve) => {
    const backdrop = document.createElement('div');
    backdrop.className = 'phone-sheet';
    const close = (value: T) => {
      backdrop.remove();
      resolve(value);
    };
    const panel = document.createElement('div');
    panel.setAttribute('role', 'alertdialog');
    panel.setAttribute('aria-modal', 'true');
    panel.setAttribute('aria-label', title || text);
    const heading = document.createElement('h2');
    heading.textContent = title;
    const body = document.createElement('p');
    body.textContent = text;
    const footer = document.createElement('footer');
    for (const { label, value, strong } of buttons) {
      const button = document.createElement('button');
      button.textContent = label;
      if (strong) button.className = 'strong';
      button.addEventListener('click', () => close(value));
      footer.append(button);
    }
    if (title) panel.append(heading);
    if (text) panel.append(body);
    if (content) panel.append(content);
    panel.append(footer);
    backdrop.append(panel);
    if (outside) {
      backdrop.addEventListener('click', (event) => {
        if (event.target === backdrop) close(outside.value);
      });
    }
    document.body.append(backdrop);
    footer.querySelector('button')?.focus();
  });
}

/** The back key presses the first button of the sheet on top: "Cancel", or the only one. False when there is no sheet. */
export function dismissSheet(): boolean {
  const top = [...document.querySelectorAll('.phone-sheet')].at(-1);
  top?.querySelector('button')?.click();
  return top !== undefined;
}
