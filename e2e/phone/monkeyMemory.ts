// What the monkey remembers of every interview on the phone, and what must still be there whenever it looks again.

import type { Answers, Sight, StoredInterview } from './monkeyMoves';
import type { Practice } from './phone';

/** Pressed shortly before, these end an interview or an account for good. */
const ENDS_WORK =
  /^(Yes, delete|Yes, discard|Delete|Discard|Erase|Remove|Sign out|Save refusal|Replace and restore|Leave anyway)/;

/** Takes the answers of hidden questions away. */
const ENDS_INTERVIEW = 'Complete';

const SAVES_CODING = /^(Save (Step 1|cause of death|anyway)|codes the case)/;

/** Looks until what was answered is written, on a machine that is busy with other things. */
const WRITING_LOOKS = 10;
const WRITING_MS = 5_000;

const isRegistering = (screen: string) => screen.startsWith('/register');
const isNothing = (value: unknown) => value === undefined || value === null || value === '';

export function createMemory(practice: Practice) {
  /** By store and interview. */
  const stored = new Map<string, StoredInterview & { look: number }>();
  /** The last look at each questionnaire; null for what may be another by now. */
  const shown = new Map<string, { section: string; questions: Sight['questions'] }>();
  /** Which look has last shown a question; those that never were are filled in by the app itself. */
  const shownIn = new Map<string, number>();
  /** When a question of an interview was last answered. */
  const touchedAt = new Map<string, number>();
  const registered = new Map<string, Answers>();
  /** The cause of each interview that was coded on the phone. */
  const coded = new Map<string, string>();
  /** Fields may have changed since the last look. */
  let wasRegistering = false;
  let looks = 0;
  let open: string | null = null;

  /** Whoever comes back to a section finds each answer as it was. */
  function changesOnScreen({ draftId, section, questions }: Sight): string[] {
    const last = shown.get(draftId ?? '');
    if (!last || draftId === open || last.section !== section) return [];
    return Object.entries(last.questions)
      .filter(([name, answer]) => answer !== null && name in questions && questions[name] !== answer)
      .map(([name, answer]) => `${draftId}: ${name} showed "${answer}", shows "${questions[name]}"`);
  }

  function changesInStore(
    id: string,
    before: StoredInterview & { look: number },
    now: StoredInterview,
    sight: Sight,
  ): string[] {
    if (before.completed !== now.completed) return [];
    const last = shown.get(id)?.questions ?? {};
    const mayChange = (name: string) =>
      name in sight.questions || before.look - (shownIn.get(name) ?? 0) < WRITING_LOOKS;
    const changed = Object.entries(before.answers).filter(
      ([name, answer]) =>
        !isNothing(answer) &&
        shownIn.has(name) &&
        !mayChange(name) &&
        JSON.stringify(now.answers[name]) !== JSON.stringify(answer),
    );
    const missing = Object.entries(id === sight.draftId ? {} : last).filter(
      ([name, answer]) => answer !== null && touchedAt.has(`${id} ${name}`) && isNothing(now.answers[name]),
    );
    return [
      ...changed.map(([name, answer]) => `${id}: ${name} was ${JSON.stringify(answer)}, is ${now.answers[name]}`),
      ...missing.map(([name, answer]) => `${id}: ${name} showed "${answer}", which is not stored`),
    ];
  }

  /** An interview that has left the phone is on the server, with every answer. */
  async function lossesOnTheWay(id: string, { completed, answers }: StoredInterview): Promise<string[]> {
    const sent = (await practice.records('interviews')).find(({ client_draft_id }) => client_draft_id === id);
    if (!sent || !completed) return [`${id} has gone`];
    const arrived = JSON.parse(String(sent.answers_json));
    return Object.keys(answers)
      .filter((name) => shownIn.has(name) && !isNothing(answers[name]) && isNothing(arrived[name]))
      .map((name) => `${id}: ${name} did not arrive`);
  }

  /** A registration goes when the server has it, and changes only while its form is open. */
  async function lossesOfDeaths({ deaths, screen }: Sight): Promise<string[]> {
    const found: string[] = [];
    for (const [key, before] of registered) {
      const [store = '', id = ''] = key.split(' ');
      const now = deaths[store]?.[id];
      if (now) {
        if (wasRegistering || isRegistering(screen)) continue;
        const changed = Object.keys(before).filter((name) => !isNothing(before[name]) && isNothing(now[name]));
        found.push(...changed.map((name) => `death ${id}: ${name} has gone`));
      } else if (deaths[store]) {
        const arrived = [...(await practice.records('deaths')), ...(await practice.records('refusals'))];
        if (!arrived.some(({ client_death_id }) => client_death_id === id)) found.push(`death ${id} has gone`);
      }
    }
    return found;
  }

  /** A coding stays as it is until another is saved, and leaves the phone only with its interview. */
  async function lossesOfCodings({ codings }: Sight, pressed: readonly string[]): Promise<string[]> {
    const found: string[] = [];
    for (const [key, before] of coded) {
      const [store = '', id = ''] = key.split(' ');
      const now = codings[store]?.[id];
      if (!codings[store] || now === before) continue;
      if (now) {
        if (!pressed.slice(0, 4).some((name) => SAVES_CODING.test(name))) found.push(`${id}: ${before} became ${now}`);
        continue;
      }
      const sent = (await practice.records('interviews')).find(({ client_draft_id }) => client_draft_id === id);
      if (!sent?.coding) found.push(`${id}: its coding ${before} has gone`);
    }
    return found;
  }

  /** What the workspace calls saved is on the server. */
  async function falseSaves({ savedCause }: Sight): Promise<string[]> {
    if (!savedCause) return [];
    const { vaSid, code } = savedCause;
    const held = (await practice.records('interviews')).find(({ va_sid }) => va_sid === vaSid);
    return JSON.stringify(held?.work ?? {}).includes(`_cod":"${code}`) ? [] : [`${vaSid}: ${code} is not saved`];
  }

  return {
    async losses(sight: Sight, pressed: readonly string[]): Promise<string[]> {
      if (pressed.slice(0, 4).some((name) => ENDS_WORK.test(name))) {
        shown.clear();
        return [];
      }
      const isEnding = pressed.slice(0, 4).includes(ENDS_INTERVIEW);
      const found = [
        ...changesOnScreen(sight),
        ...(await lossesOfDeaths(sight)),
        ...(await lossesOfCodings(sight, pressed)),
        ...(await falseSaves(sight)),
      ];
      for (const [key, before] of stored) {
        const [store = '', id = ''] = key.split(' ');
        const interviews = sight.stored[store];
        const now = interviews?.[id];
        if (now) found.push(...(isEnding ? [] : changesInStore(id, before, now, sight)));
        else if (interviews) found.push(...(await lossesOnTheWay(id, before)));
      }
      return found;
    },

    keep({ screen, draftId, section, questions, stored: stores, deaths, codings }: Sight): void {
      looks += 1;
      for (const name of Object.keys(questions)) shownIn.set(name, looks);
      open = section === null ? null : draftId;
      for (const [store, interviews] of Object.entries(stores)) {
        for (const key of stored.keys()) if (key.startsWith(`${store} `)) stored.delete(key);
        for (const [id, interview] of Object.entries(interviews))
          stored.set(`${store} ${id}`, { ...interview, look: looks });
      }
      for (const [store, ofStore] of Object.entries(deaths)) {
        for (const key of registered.keys()) if (key.startsWith(`${store} `)) registered.delete(key);
        for (const [id, fields] of Object.entries(ofStore)) registered.set(`${store} ${id}`, fields);
      }
      for (const [store, ofStore] of Object.entries(codings)) {
        for (const key of coded.keys()) if (key.startsWith(`${store} `)) coded.delete(key);
        for (const [id, code] of Object.entries(ofStore)) coded.set(`${store} ${id}`, code);
      }
      wasRegistering = isRegistering(screen);
      if (draftId && section !== null) shown.set(draftId, { section, questions: { ...questions } });
    },

    touch(question: string): void {
      touchedAt.set(`${open} ${question}`, Date.now());
      const last = shown.get(open ?? '');
      if (last) last.questions[question] = null;
    },

    /** The phone goes out without a warning: what was answered just now need not be written yet. */
    lookAway(): void {
      const last = shown.get(open ?? '');
      for (const name of Object.keys(last?.questions ?? {})) {
        const at = touchedAt.get(`${open} ${name}`) ?? 0;
        if (last && Date.now() - at < WRITING_MS) last.questions[name] = null;
      }
    },
  };
}
