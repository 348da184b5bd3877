// Opens an interview: its draft, definition, translation and draft store.
import type { InstrumentDefinition } from '@corvelle/quellform/browser';
import { INSTRUMENT_CODE } from '../../definitions/definitionIdentity';
import { formTagExtensions, type ResolvedDefinition, readDefinitionPin } from '../../definitions/formDefinitionRuntime';
import { applyTranslations } from '../../interview/loading/translations';
import { RevisionMemoryStore } from '../../interview/revision/revisionMemoryStore';
import { firstInterviewLocale, uiLocaleBeside } from '../../language/i18n';
import { createStore } from '../../lib/createStore';
import type { LastChange } from '../../model/access';
import { type DraftEnvelope, withDefinitionPin } from '../../model/draft';
import { ApiError, type CsrfContext, isMissing } from '../../model/errors';
import { type ClientBootstrap, getInstrumentTranslations, getIntakeContext } from '../../server/browser/intakeRequests';
import { holdsMoreThanRefusal } from '../../store/consent/consentAnswers';
import { readWebRecall, withInterviewerRecall } from '../../store/drafts/interviewerRecall';
import { defaultAnswers, missingPrefill } from '../../store/drafts/prefill';
import type { BrowserAppState } from '../session/appState';
import type { WhoRuntime } from '../whoRuntimeLoader';
import { sameOptionalDefinitionPin } from './draftMetadata';
import {
  assertCurrent,
  type DraftDetail,
  definitionRequest,
  type FormOptions,
  instrumentCode,
  type OpeningParams,
  openInterviewDraft,
  readDraft,
  readFormOptions,
  resolveDraftDefinition,
} from './draftOpening';
import { sectionMapOf } from './draftSections';
import { interviewErrorText, locationLabel } from './interviewTexts';
import { type SavedStatus, ServerDraftStore } from './serverDraftStore';

export interface DisplayedInstrument {
  instrument: InstrumentDefinition;
  /** The chosen language has no translation of this definition. */
  englishFallback: boolean;
}

/** How saving stands. The draft store reports here from outside React. */
export interface SaveState {
  saved: SavedStatus;
  error: string;
  saveFailed: boolean;
  sessionEnded: boolean;
  saveHeld: boolean;
  /** What has overtaken the answers that this tab kept. */
  overtaken?: LastChange | undefined;
}

export async function translatedInstrument(
  instrument: InstrumentDefinition,
  locale: string | undefined,
  options: FormOptions,
  csrf: CsrfContext,
): Promise<DisplayedInstrument> {
  const code = instrumentCode(options);
  if (!locale || locale === 'en') return { instrument, englishFallback: false };
  try {
    const pack = await getInstrumentTranslations(code, locale, csrf);
    const englishFallback = Object.keys(pack ?? {}).length === 0;
    return { instrument: applyTranslations(instrument, pack, locale), englishFallback };
  } catch (error) {
    // Without an answer, or without one in time, the interview opens in English.
    if (error instanceof ApiError && !isMissing(error)) throw error;
    return { instrument, englishFallback: true };
  }
}

/** The server translates only the project's current definition; on an older one the words might not fit. */
export async function translatedResolvedInstrument(
  { instrument, pin }: ResolvedDefinition,
  locale: string | undefined,
  options: FormOptions,
  csrf: CsrfContext,
): Promise<DisplayedInstrument> {
  if (!locale || locale === 'en') return { instrument, englishFallback: false };
  // A server may list the built-in extensions in a definition or leave them out.
  const own = pin && { ...pin, definitionExtensions: formTagExtensions(pin.definitionExtensions) };
  const isCurrent = sameOptionalDefinitionPin(own ?? null, {
    instrumentVersion: options.instrument_version ?? '',
    definitionSha256: options.definition_sha256 ?? '',
    definitionExtensions: formTagExtensions(options.enabled_extensions ?? []),
  });
  return isCurrent ? translatedInstrument(instrument, locale, options, csrf) : { instrument, englishFallback: true };
}

export function normalizeRevisionEnvelope(
  envelope: DraftEnvelope,
  { id, version, sections }: Pick<InstrumentDefinition, 'id' | 'version' | 'sections'>,
  formVersion = '2022',
): DraftEnvelope {
  const fits =
    (envelope.formVersion || formVersion) === formVersion &&
    [id, INSTRUMENT_CODE, 'va_who_2022'].includes(envelope.instrumentId || id) &&
    (envelope.instrumentVersion || version) === version;
  if (!fits) throw new Error('revision_instrument_mismatch');
  // The form restores answers only under its own instrument's id, and would otherwise open empty. A refusal has no section.
  const currentSection = envelope.currentSection || sections[0]?.name || '';
  return { ...envelope, formVersion, instrumentId: id, instrumentVersion: version, currentSection };
}

function createSaveState({ draft, envelope }: DraftDetail, started: boolean) {
  const hasAnswers = Object.keys(envelope.data ?? {}).length > 0;
  const savedSections = typeof draft.sections_saved === 'number' ? draft.sections_saved : Number(hasAnswers);
  const state = createStore<SaveState>({
    saved: { savedSections, updatedAt: started ? draft.updated_at : undefined },
    error: '',
    saveFailed: false,
    sessionEnded: false,
    saveHeld: false,
  });
  return { ...state, change: (changes: Partial<SaveState>) => state.set({ ...state.get(), ...changes }) };
}

interface InterviewRequest {
  runtime: WhoRuntime;
  bootstrap: ClientBootstrap;
  services: Pick<
    BrowserAppState,
    'chooseUiLocale' | 'definitionCache' | 'hasServedDefinition' | 'markServedDefinition'
  >;
  params: OpeningParams;
  isCurrent(): boolean;
  onDraftId(draftId: string): void;
}

export type OpenInterview = Awaited<ReturnType<typeof loadInterview>>;

/** Fails with "request_superseded" as soon as it finds that it is stale. */
export async function loadInterview({ runtime, bootstrap, services, params, isCurrent, onDraftId }: InterviewRequest) {
  const { csrf, links, user } = bootstrap;
  async function step<Result>(work: Promise<Result>): Promise<Result> {
    const result = await work;
    assertCurrent(isCurrent);
    return result;
  }

  const { context: intake } = await step(getIntakeContext(csrf, 'interview', 'all'));
  const context = {
    core: runtime,
    accountId: user.user_id,
    links,
    csrf,
    request: definitionRequest(csrf, isCurrent),
    cache: services.definitionCache,
    isCurrent,
    hasServedDefinition: services.hasServedDefinition,
    markServedDefinition: services.markServedDefinition,
  };
  const opening = await step(openInterviewDraft(context, params, intake, onDraftId));
  if (!opening) throw new Error('request_superseded');
  const { draftId, revision } = opening;
  const detail: DraftDetail = revision ?? (await step(readDraft(links.intakeDrafts, draftId, csrf)));
  const { draft, envelope } = detail;
  const options = opening.options ?? (await step(readFormOptions(draft.project_id, csrf)));
  instrumentCode(options);
  // A server may hold the new draft on the project's own questionnaire already. The built-in one can't stand in for
  // another version then: the form would take no draft of that, and erase the answers when it is built anew.
  const fits = ({ instrument: { version }, pin }: ResolvedDefinition) =>
    pin !== undefined || (readDefinitionPin(envelope)?.instrumentVersion ?? version) === version;
  const { resolved, adopted } =
    opening.resolved && fits(opening.resolved)
      ? { resolved: opening.resolved, adopted: false }
      : await step(resolveDraftDefinition(context, detail, revision, options));
  const { instrument, pin } = resolved;
  const submitted = revision && normalizeRevisionEnvelope(revision.envelope, instrument, runtime.WHO_VA_FORM_VERSION);
  const locale = envelope.locale ?? firstInterviewLocale(options);
  const displayed = await step(translatedResolvedInstrument(resolved, locale, options, csrf));
  await step(services.chooseUiLocale(uiLocaleBeside(locale, options.available_locales)));

  const answers = envelope.data ?? {};
  const prefilled = missingPrefill(detail.prefill, answers);
  const isBegun = holdsMoreThanRefusal(answers);
  // The form takes its answers from the store alone.
  const initialData = revision
    ? { ...prefilled, ...answers }
    : isBegun
      ? withInterviewerRecall(prefilled)
      : withInterviewerRecall({ ...defaultAnswers(instrument), ...prefilled }, readWebRecall(user.user_id), user.name);
  const started = Boolean(draft.current_section || envelope.currentSection);
  const hasWelcome = !revision && !started && options.enabled_extensions?.includes('intake_screen');
  const saveState = createSaveState(detail, started);
  const { change } = saveState;

  const store: ServerDraftStore | RevisionMemoryStore = submitted
    ? new RevisionMemoryStore({ ...withDefinitionPin(submitted, pin), data: initialData })
    : new ServerDraftStore({
        endpoint: links.intakeDrafts,
        csrf,
        userId: user.user_id,
        sectionOf: sectionMapOf(instrument.questions),
        ends: instrument.questions.flatMap(({ name, sourceType }) => (sourceType === 'end' ? name : [])),
        initialData,
        initialDataVersion: draft.updated_at,
        definitionPin: pin,
        identity: {
          instrumentId: instrument.id,
          instrumentVersion: pin?.instrumentVersion ?? instrument.version,
          firstSection: instrument.sections[0]?.name ?? '',
        },
        locale,
        translationVersion: envelope.translation_version ?? options.translation_versions?.[locale] ?? 0,
        onSaveAcknowledged: (saved) =>
          change({ saved, ...(saveState.get().saveFailed && { saveFailed: false, error: '' }) }),
        onError: (error) => change({ saveFailed: true, error: interviewErrorText(error) }),
        onSignedOut: () => change({ saveFailed: true, sessionEnded: true, error: '' }),
        // The choice between the two versions says it all.
        onSaveHeld: () => change({ saveFailed: true, saveHeld: true, ...(server?.heldStaleChange() && { error: '' }) }),
      });
  const server = store instanceof ServerDraftStore ? store : undefined;
  // With what this tab had kept.
  const restored = server && (await step(server.load(draftId)));
  if (server) change({ overtaken: server.overtakenAnswers() });

  return {
    runtime,
    bootstrap,
    draftId,
    detail,
    revision,
    options,
    resolved,
    adopted,
    locale,
    displayed,
    store,
    /** The same store, except in a revision. */
    server,
    saveState,
    answers: restored?.data ?? { ...initialData, ...answers },
    welcomeNote: hasWelcome ? (options.intake_note ?? '').trim() : '',
    location: locationLabel(detail, intake, bootstrap.access),
  };
}
