/** The DORIS editor as a page of its own, for a browser that measures it. */
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { SafeAreaProvider } from 'react-native-safe-area-context';
import type { WorkspaceRecord } from '../../src/coding/contracts/workspace';
import { createVaDefinitionIndex, findBundledVaDefinition } from '../../src/coding/packs/vaDefinitions';
import { createWorkspaceApi } from '../../src/coding/workspaceApi';
import { sha256Hex } from '../../src/platform/crypto';
import { DorisPanel } from '../../src/workspace/certificate/DorisPanel';

const nothing = () => {};
/**
 * The panel needs something to send with, but typing should not. A call would be rejected here and
 * not wait for a network.
 */
const request = () => Promise.reject(new Error('Typing sends nothing'));
const NO_INSETS = { top: 0, right: 0, bottom: 0, left: 0 };

const page = {
  open(workspace: WorkspaceRecord) {
    const root = createRoot(document.body.appendChild(document.createElement('div')));
    // Rendered before `open` returns, because `type` looks for its field without waiting for it to
    // appear. The given metrics let the provider draw its children without measuring first.
    flushSync(() =>
      root.render(
        <SafeAreaProvider initialMetrics={{ frame: { x: 0, y: 0, width: 411, height: 891 }, insets: NO_INSETS }}>
          <DorisPanel
            {...{ workspace, request, onSaved: nothing, onDone: nothing }}
            identity={{ vaSid: 's1', mode: 'coding' }}
            api={createWorkspaceApi(request)}
          />
        </SafeAreaProvider>,
      ),
    );
  },

  /** Milliseconds from a keystroke until it is rendered, its draft is kept and the page is laid out. */
  async type(label: string, text: string): Promise<number> {
    // Lets a frame pass, and what is queued behind it, so that the rest of the last keystroke is
    // not counted in this one.
    await new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));
    // The label only has to begin with the given words, and the first match is taken. If there is
    // none, the next steps throw on `null`.
    const field = document.querySelector(`[aria-label^="${label}"]:is(input, textarea)`) as HTMLInputElement;
    const begun = performance.now();
    flushSync(() => {
      // The field may be an input or a textarea, and each has its own setter, which refuses the
      // other kind. So it is taken from the field's own prototype.
      Object.getOwnPropertyDescriptor(Object.getPrototypeOf(field), 'value')?.set?.call(field, text);
      field.dispatchEvent(new Event('input', { bubbles: true }));
    });
    // Asking for a box makes the browser lay out the page now. Otherwise it could put that off
    // until after the clock has stopped.
    document.body.getBoundingClientRect();
    const taken = performance.now() - begun;
    // A controlled field falls back to its old value when its state did not take the text, and the
    // notice shows that the panel saw a change. Without both, the time would measure nothing.
    if (field.value !== text || !document.body.textContent.includes('Certificate changed.'))
      throw new Error(`"${label}" did not take the keystroke`);
    return taken;
  },

  /** Milliseconds to read the pack, check it and answer, as the app's first lookup does. */
  async lookUp(packText: string): Promise<number> {
    // Parsing the text is part of the time, and so is the lookup after the index is made.
    const begun = performance.now();
    const index = await createVaDefinitionIndex(JSON.parse(packText), sha256Hex);
    if (!findBundledVaDefinition(index, '1A00')) throw new Error('Cholera has no VA cause');
    return performance.now() - begun;
  },
};

export type CertificatePage = typeof page;
// The bundle is wrapped in a function, so its names cannot be reached from outside. The measuring
// code finds `page` on the global object.
Object.assign(globalThis, { page });
