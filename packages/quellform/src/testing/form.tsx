/** A questionnaire form on screen, with a draft store whose reads and writes the test lets through. */
import { act, fireEvent, render, screen } from '@testing-library/react';
import type { WhoVaDraft } from '../engine/drafts';
import type { UniversalWhoVaSession } from '../engine/session';
import type { AnswerMap, InstrumentDefinition } from '../engine/types';
import type { DraftController, WhoVaFormElement, WhoVaFormProps } from '../form/types';
import { WhoVaForm } from '../native';

export const draftOf = (data: AnswerMap, more: Partial<WhoVaDraft> = {}): WhoVaDraft => ({
  schemaVersion: 1,
  formVersion: '2022',
  id: 'draft',
  instrumentId: 'test',
  instrumentVersion: '1',
  currentSection: 'first',
  createdAt: '2024-01-01T00:00:00.000Z',
  updatedAt: '2024-01-02T00:00:00.000Z',
  data,
  ...more,
});

/** Answers at once, or when the test says so. */
export function testStore(stored?: unknown) {
  const waiting: (() => void)[] = [];
  const store = {
    held: false,
    stored,
    written: [] as WhoVaDraft[],
    failure: undefined as Error | undefined,
    async pass() {
      if (store.held) await new Promise<void>((resolve) => waiting.push(resolve));
      if (store.failure) throw store.failure;
    },
    async load() {
      await store.pass();
      return store.stored;
    },
    async save(draft: WhoVaDraft) {
      store.written.push(draft);
      await store.pass();
      store.stored = draft;
    },
    remove() {},
    /** Lets the oldest waiting read or write through. */
    release: () => act(async () => waiting.shift()?.()),
  };
  return store;
}

export const settle = () => act(async () => {});

export async function drawForm(
  instrument: InstrumentDefinition,
  props: WhoVaFormProps = {},
  Form: WhoVaFormElement = WhoVaForm,
) {
  let session: UniversalWhoVaSession | undefined;
  let controller: DraftController | undefined;
  const given: WhoVaFormProps = {
    instrument,
    draftId: 'draft',
    autoSaveDraftIntervalMs: false,
    onReady: (opened) => {
      session = opened;
    },
    onDraftController: (current) => {
      controller = current;
    },
    ...props,
  };
  const { unmount, rerender } = render(<Form {...given} />);
  await settle();
  const ready = session;
  if (!ready) throw new Error('The form did not open');
  return {
    session: ready,
    goToSection: (name: string) => act(async () => void ready.goToSection(name)),
    controller: () => controller as DraftController,
    unmount,
    change: (changed: WhoVaFormProps) => rerender(<Form {...given} {...changed} />),
  };
}

export const type = (question: string, text: string) =>
  fireEvent.change(screen.getByTestId(`question-${question}`), { target: { value: text } });

/** Presses a button by its name, or anything by its test id. */
export const press = async (name: string) => {
  fireEvent.click(screen.queryByTestId(name) ?? screen.getByRole('button', { name }));
  await settle();
};

export const card = (question: string) => screen.queryByTestId(`question-card-${question}`);
export const heading = () => screen.getByTestId('section-heading').textContent;
