// From the interview route's parameters to a server draft, and the questionnaire definition that it runs on.
import { INSTRUMENT_CODE } from '../../definitions/definitionIdentity';
import {
  type NewInterview,
  type ResolvedDefinition,
  resolveNewInterviewDefinition,
  resolveSavedEnvelopeDefinition,
} from '../../definitions/formDefinitionRuntime';
import type { DefinitionRequest } from '../../definitions/formDefinitions';
import { isRecord } from '../../lib/guards';
import type { IntakeContext } from '../../model/access';
import type { CaseDetail } from '../../model/cases';
import { type DraftEnvelope, type InterviewPrefill, readDefinitionPin } from '../../model/draft';
import { ApiError, type CsrfContext, malformedReply } from '../../model/errors';
import { requestRaw } from '../../server/api';
import {
  type ClientBootstrap,
  getCaseDetail,
  getDraft,
  getProjectFormOptions,
  type ProjectFormOptions,
} from '../../server/browser/intakeRequests';
import { getRevisionDetail, type RevisionDetail } from '../../server/browser/revisionRequests';
import type { WhoRuntime } from '../whoRuntimeLoader';
import { type DraftPlace, startDraftAt } from './draftStart';

export const OPENING_PARAMS = [
  'draftId',
  'deathId',
  'projectId',
  'siteId',
  'orgUnitId',
  'revisionDraftId',
  'revisionProjectId',
  'revisionSiteId',
  'revisionVaSid',
] as const;

export type OpeningParams = Partial<Record<(typeof OPENING_PARAMS)[number], string | undefined>>;

/** The properties that the request layer passes on unchecked. */
export interface FormOptions extends ProjectFormOptions {
  form_types?: { is_default?: boolean; instrument_code?: string }[];
  enabled_extensions?: string[];
  available_locales?: { code: string; label: string }[];
  default_locale?: string;
  translation_versions?: Record<string, number>;
  intake_note?: string | null;
}

type Text = string | null | undefined;

export interface DraftDetail {
  draft: {
    project_id: string;
    site_id: string;
    updated_at: string;
    status?: Text;
    org_unit_id?: Text;
    org_unit_name?: Text;
    site_name?: Text;
    unique_id?: Text;
    death_id?: Text;
    current_section?: Text;
    sections_saved?: unknown;
  };
  envelope: Partial<DraftEnvelope>;
  prefill?: InterviewPrefill | null;
  server_attachments?: unknown;
}

export interface OpeningContext {
  core: Pick<WhoRuntime, 'createWhoVa2022Instrument'>;
  accountId: string;
  links: Pick<ClientBootstrap['links'], 'intakeCases' | 'intakeDrafts'>;
  csrf: CsrfContext;
  request: DefinitionRequest;
  cache: NewInterview['cache'];
  isCurrent(): boolean;
  hasServedDefinition(projectId: string): boolean;
  markServedDefinition(projectId: string): Promise<void>;
}

interface Opening {
  draftId: string;
  revision?: RevisionDetail;
  /** Both only for a draft that was started here. */
  options?: FormOptions;
  resolved?: ResolvedDefinition;
}

export function assertCurrent(isCurrent: () => boolean): void {
  if (!isCurrent()) throw new Error('request_superseded');
}

export const definitionRequest =
  (csrf: CsrfContext, isCurrent: () => boolean): DefinitionRequest =>
  async (path, options) => {
    assertCurrent(isCurrent);
    const reply = await requestRaw('', path, { csrf, ...options });
    assertCurrent(isCurrent);
    return reply;
  };

export const readFormOptions = (projectId: string, csrf: CsrfContext): Promise<FormOptions> =>
  getProjectFormOptions(projectId, csrf);

export async function readDraft(draftsLink: string, draftId: string, csrf: CsrfContext): Promise<DraftDetail> {
  const reply = await getDraft(draftsLink, draftId, csrf);
  if (!isRecord(reply?.draft) || !isRecord(reply.envelope)) throw malformedReply();
  return reply as unknown as DraftDetail;
}

export function instrumentCode({ form_types }: FormOptions): string {
  const code = form_types?.find((type) => type.is_default === true)?.instrument_code;
  if (code !== INSTRUMENT_CODE) throw new Error('unsupported_instrument');
  return code;
}

function definitionSource(
  { core, accountId, request, cache }: OpeningContext,
  projectId: string,
  options: FormOptions,
) {
  const { enabled_extensions: extensions = [], narration_languages: languages = [] } = options;
  const instrument = core.createWhoVa2022Instrument(extensions);
  return {
    accountId,
    projectId,
    request,
    cache,
    narrationLanguageCodes: languages.map(({ code }) => code),
    interviewLanguages: languages,
    bundledOriginal: { instrument, instrumentVersion: instrument.version, extensions },
  };
}

export async function resolveNewDefinition(
  context: OpeningContext,
  projectId: string,
  options: FormOptions,
): Promise<ResolvedDefinition> {
  instrumentCode(options);
  const source = definitionSource(context, projectId, options);
  return resolveNewInterviewDefinition({
    ...source,
    options: {
      instrumentVersion: options.instrument_version ?? null,
      definitionSha256: options.definition_sha256 ?? null,
      extensions: source.bundledOriginal.extensions,
    },
    canUseBundledFallback: async () => context.isCurrent() && !context.hasServedDefinition(projectId),
    async onServedDefinition() {
      assertCurrent(context.isCurrent);
      await context.markServedDefinition(projectId);
      assertCurrent(context.isCurrent);
    },
  });
}

/** Nothing when the attempt has been superseded. `onDraftId` hears of the draft before anything else can fail. */
export async function openInterviewDraft(
  context: OpeningContext,
  params: OpeningParams,
  intake: readonly Pick<IntakeContext, 'project_id' | 'site_id' | 'web_intake_mode'>[],
  onDraftId: (draftId: string) => void,
): Promise<Opening | undefined> {
  const { links, csrf, isCurrent } = context;
  const found = (opening: Opening) => {
    if (!isCurrent()) return undefined;
    onDraftId(opening.draftId);
    return opening;
  };
  /** The definition comes first: without it the new draft could not be opened. */
  async function start(place: DraftPlace) {
    const options = await readFormOptions(place.project_id, csrf);
    if (!isCurrent()) return undefined;
    const resolved = await resolveNewDefinition(context, place.project_id, options);
    if (!isCurrent()) return undefined;
    return found({ draftId: await startDraftAt(links.intakeDrafts, place, csrf), options, resolved });
  }

  const { revisionDraftId: draft_id, revisionProjectId, revisionSiteId, revisionVaSid: va_sid } = params;
  if (draft_id) {
    if (!revisionProjectId || !revisionSiteId || !va_sid) throw new ApiError(400, 'malformed_response');
    const expected = { draft_id, project_id: revisionProjectId, site_id: revisionSiteId, va_sid };
    return found({
      draftId: draft_id,
      revision: await getRevisionDetail(links.intakeDrafts, draft_id, csrf, expected),
    });
  }

  const { draftId, deathId, projectId, siteId, orgUnitId } = params;
  if (draftId) return { draftId };
  if (deathId) {
    const reply = await getCaseDetail(links.intakeCases, deathId, csrf);
    if (!isCurrent()) return undefined;
    const latest = (reply?.case ?? {}) as Partial<CaseDetail>;
    const { prefill, project_id, site_id, org_unit_id, my_draft_id } = latest;
    if (!prefill) throw new Error('caseActionsUnavailable');
    if (!project_id || !site_id) throw new Error('case_context_missing');
    if (my_draft_id) return found({ draftId: my_draft_id });
    // The list of deaths offers no second interview, but this one was begun after it was loaded.
    if (latest.other_draft_active) throw new ApiError(409, 'other_draft_active');
    return start({ project_id, site_id, org_unit_id, death_id: deathId });
  }
  if (!projectId || !siteId) throw new Error('draft_missing');
  const mode = intake.find((entry) => entry.project_id === projectId && entry.site_id === siteId)?.web_intake_mode;
  if (mode !== 'direct' && mode !== 'both') throw new Error('intake_configuration_unavailable');
  return start({ project_id: projectId, site_id: siteId, org_unit_id: orgUnitId });
}

/** `adopted`: the draft was saved on a definition that is gone, and goes on with the project's current one. */
export async function resolveDraftDefinition(
  context: OpeningContext,
  { draft, envelope }: DraftDetail,
  revision: RevisionDetail | undefined,
  options: FormOptions,
): Promise<{ resolved: ResolvedDefinition; adopted: boolean }> {
  const current = () => resolveNewDefinition(context, draft.project_id, options);
  if (!revision && !readDefinitionPin(envelope) && !envelope.instrumentVersion) {
    return { resolved: await current(), adopted: false };
  }
  let adopted = false;
  const adopt = () => {
    adopted = true;
    return current();
  };
  const resolved = await resolveSavedEnvelopeDefinition({
    ...definitionSource(context, draft.project_id, options),
    envelope,
    bundledLegacyDefinitions: [],
    adoptCurrentDefinition: revision ? undefined : adopt,
  });
  return { resolved, adopted };
}
