// The few pages that the practice server renders itself.

export const escapeHtml = (text: string): string =>
  text.replace(/[&<>"']/g, (character) => `&#${character.charCodeAt(0)};`);

/**
 * Sits inside each page, so no second request is needed. light-dark() follows the color-scheme of
 * the root and needs that declaration to switch. Only a page with the roles table is widened, by
 * body:has(.roles), and on narrow screens its cells are stacked into blocks. Images keep hard
 * pixel edges when enlarged.
 */
const STYLE = `
  :root { color-scheme: light dark; font: 17px/1.5 system-ui, sans-serif; }
  body { max-width: 44rem; margin: 0 auto; padding: 2rem 1rem 4rem; }
  h1 { font-size: 1.6rem; } h2 { font-size: 1.15rem; margin-top: 2rem; }
  table { border-collapse: collapse; width: 100%; } td, th { text-align: left; padding: .35rem .6rem .35rem 0; vertical-align: top; }
  tr { border-bottom: 1px solid color-mix(in srgb, currentColor 18%, transparent); }
  code, output { font-family: ui-monospace, monospace; overflow-wrap: anywhere; }
  label { display: block; margin: .8rem 0; } input, select, button { font: inherit; padding: .45rem .6rem; }
  input:not([type=checkbox]), select { display: block; width: 100%; box-sizing: border-box; }
  button { cursor: pointer; } img { width: 15rem; max-width: 100%; background: #fff; image-rendering: pixelated; }
  body:has(.roles) { max-width: 62rem; } .roles :is(td, th) { vertical-align: middle; } .roles code { font-size: .9em; }
  @media (max-width: 40rem) { .roles :is(td, th) { display: block; padding: .15rem 0; text-align: left; } .roles tr { display: block; padding: .5rem 0; } }
  .ways { text-align: right; } .ways a { display: inline-block; margin: .15rem 0; padding: .25rem .7rem; border-radius: .5rem; text-decoration: none;
    background: light-dark(#1f4d60, #6fb6d6); color: light-dark(#fff, #0f1418); } @media (min-width: 40rem) { .ways, .roles :is(th, code) { white-space: nowrap; } }
  summary { cursor: pointer; }
  figure { margin: 0; width: 20rem; max-width: 100%; } figure code { font-size: .8em; user-select: all; } .row { display: flex; flex-wrap: wrap; gap: 2rem; } .wrong { color: light-dark(#a4161a, #ff8a80); }`;

/**
 * The title is text and is escaped in both places; the content is markup and goes in unchanged, so
 * a caller must pass its own values through escapeHtml first. The head and body tags are left out
 * because an HTML parser supplies them. The doctype has to stay at the very start, or browsers
 * fall back to quirks mode.
 */
export const page = (title: string, content: string): string => `<!doctype html>
<html lang="en">
<meta charset="utf-8">
<meta name="viewport" content="width=device-width">
<title>${escapeHtml(title)}</title>
<style>${STYLE}</style>
<h1>${escapeHtml(title)}</h1>
${content}
</html>`;
