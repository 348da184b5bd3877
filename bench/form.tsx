/** The questionnaire form on screen: a page that opens, and the time from a keystroke to what it shows. */
import { performance } from 'node:perf_hooks';
import { Window } from 'happy-dom';
import type { UniversalWhoVaSession } from '../packages/quellform/src/engine/session';
import { type Figure, middle } from './figure';

/**
 * How often the page is opened and typed on. Each round adds one time to both lists.
 */
const ROUNDS = 40;

/** A page for the drawing libraries, which look for one when they are loaded. */
function openPage(): Window {
  // A phone's width, so that the form takes its narrow layout if it has one.
  const page = new Window({ width: 411, height: 891 });
  for (const name of Object.getOwnPropertyNames(page)) {
    // What Node has already stays Node's own: its timers and `performance` are not replaced, and
    // only names it lacks, such as `document`, come from the page.
    if (name in globalThis) continue;
    Object.defineProperty(globalThis, name, { configurable: true, value: page[name as keyof Window] });
  }
  Object.defineProperty(globalThis, 'window', { configurable: true, value: page });
  return page;
}

/**
 * Runs between the measurements, so that work left over from one step is not counted in the next.
 */
const idle = () => new Promise((resolve) => setTimeout(resolve, 20));

/** Lets the page work on until it shows what is waited for. */
async function until(holds: () => boolean) {
  // The condition is looked at before any waiting, so one that holds at once costs no turn of the
  // event loop. `setImmediate` gives the renderer its turn between two looks; a bare loop would
  // block it until the ten seconds are over.
  const latest = performance.now() + 10_000;
  while (!holds()) {
    if (performance.now() > latest) throw new Error('The form does not show what it should');
    await new Promise((resolve) => setImmediate(resolve));
  }
}

export async function run(): Promise<Figure[]> {
  // The page has to exist before the drawing libraries load. That is why they are imported here in
  // the function and not at the top, where they would be loaded first.
  const page = openPage();
  const { createRoot } = await import('react-dom/client');
  const { defaultFormTheme, WhoVaForm } = await import('../packages/quellform/src/native');
  const { whoVa2022Instrument } = await import('../packages/quellform/src/who2022');
  const { startInterview } = await import('../packages/quellform/src/testing/interview');
  const told = { Id10013: 'yes', Id10020: 'no', Id10022: 'no', Id10051: 'yes' };
  const { data } = startInterview(whoVa2022Instrument, { initialData: told }).finish(undefined, { everything: true });

  let session: UniversalWhoVaSession | undefined;
  const root = document.createElement('div');
  document.body.append(root);
  createRoot(root).render(
    <WhoVaForm
      compactFooter
      condensePrompts
      theme={defaultFormTheme}
      instrument={whoVa2022Instrument}
      initialData={data}
      onReady={(ready) => {
        session = ready;
      }}
    />,
  );
  // The form hands over its session through `onReady`. Without it the `?.` calls below would
  // quietly do nothing.
  await until(() => session !== undefined);

  const opened: number[] = [];
  const typed: number[] = [];
  let questions = 0;
  for (let round = 0; round < ROUNDS; round++) {
    // Leaves the measured page first, so that every round opens it anew. This and the pause after
    // it lie outside the time.
    session?.goToSection('Interviewer');
    await idle();
    let begun = performance.now();
    session?.goToSection('info_on_deceased');
    questions = session?.currentQuestions().length ?? 0;
    const shown = () => root.querySelectorAll('[data-testid^="question-card-"]').length;
    // The page counts as open when it has a card for each question the session lists at that
    // moment.
    await until(() => shown() === questions);
    opened.push(performance.now() - begun);
    await idle();

    const field = root.querySelector<HTMLInputElement>('[data-testid="question-Id10017"]');
    if (!field) throw new Error('The page has no field to type in');
    // The text differs in each round. With the same text the session would hold it already, and
    // the wait below would end at once.
    const text = `Asha ${round}`;
    begun = performance.now();
    // React keeps its own record of a field's value and ignores an input event that brings no
    // change to it. The setter of the prototype goes past that record, so the event counts as
    // typing.
    Object.getOwnPropertyDescriptor(page.HTMLInputElement.prototype, 'value')?.set?.call(field, text);
    field.dispatchEvent(new page.Event('input', { bubbles: true }) as unknown as Event);
    await until(() => session?.data.Id10017 === text);
    typed.push(performance.now() - begun);
  }
  const size = `${questions} questions of a full interview`;
  return [
    { name: 'Open a form page', size, ...middle(opened), unit: 'ms' },
    { name: 'Show a keystroke on it', size, ...middle(typed), unit: 'ms' },
  ];
}
