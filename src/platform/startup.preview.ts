// Plays the phone before the app asks for it: its clock, its files, its switches.
import { runBackgroundTasks } from './backgroundTask.preview';
import * as database from './database.preview';
import { pressBack } from './input.preview';
import { previewBase } from './preview/base';
import { held, phoneLifecycle, phoneSettings, setPhone, setPhoneLifecycle, showCode } from './preview/phone';
import { dismissSheet } from './preview/sheet';

const TrueDate = Date;
const phoneNow = () => TrueDate.now() + phoneSettings().clockOffset;

globalThis.Date = new Proxy(TrueDate, {
  construct: (target, args, newTarget) => Reflect.construct(target, args.length === 0 ? [phoneNow()] : args, newTarget),
  apply: () => new TrueDate(phoneNow()).toString(),
  get: (target, name) => (name === 'now' ? phoneNow : Reflect.get(target, name)),
});

/** Where the app has started in the page's history: from there the back key leads out of the app. */
const { navigation } = window;
const firstEntry = navigation?.currentEntry?.index;

/** A window over the app, whatever library rendered it; Escape closes it, as the back key does on a phone. */
const hasWindow = () => document.querySelector('[role="dialog"][aria-modal="true"]') !== null;

function back(): void {
  if (dismissSheet() || pressBack()) return;
  if (hasWindow()) document.dispatchEvent(new KeyboardEvent('keyup', { key: 'Escape' }));
  else if (!navigation) history.back();
  else if (navigation.currentEntry?.index === firstEntry) setPhoneLifecycle('background');
  // Unlike the page's own way back, this never leads to what stood here before the app.
  else navigation.back().finished?.catch(() => {});
}

const phone = {
  settings: phoneSettings,
  set: setPhone,
  lifecycle: phoneLifecycle,
  background: () => setPhoneLifecycle('background'),
  foreground: () => setPhoneLifecycle('active'),
  /** The system ends the app; it starts again from its first screen. */
  restart: () => location.assign(`${previewBase}/app/`),
  back,
  /** What lies before the lens, sounds at the microphone or is stored on the phone; null for the built-in one. */
  hold: (change: Partial<typeof held>) => void Object.assign(held, change),
  scan: showCode,
  runBackgroundTasks,
  /** The phone's databases, for end-to-end tests that look at them from outside the app. */
  database,
};

type PreviewPhone = typeof phone;

declare global {
  interface Window {
    phone: PreviewPhone;
  }
}

window.phone = phone;
window.addEventListener('keydown', (event) => {
  if (event.key === 'Escape' && !event.defaultPrevented && !hasWindow()) back();
});
// Under `npm run dev` the app's pages lie at "/".
void navigator.serviceWorker?.register(`${previewBase}/app/files-worker.js`, __DEV__ ? { scope: '/' } : {});
