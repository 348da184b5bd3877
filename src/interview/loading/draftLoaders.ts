// Prepares an interview for its screen: where it belongs, how its questionnaire is set up and what is already known. The
// order of the steps matters: nothing is written before everything that could stop the interview has been asked.
import { trainingProjectFor } from '../../accounts/accountAccess';
import { authedRawRequest } from '../../accounts/authedRequest';
import { builtInQuestionnaire } from '../../definitions/builtInQuestionnaire';
import { createNativeDefinitionCache } from '../../definitions/definitionCache';
import {
  type ResolvedDefinition,
  resolveNewInterviewDefinition,
  resolveSavedEnvelopeDefinition,
} from '../../definitions/formDefinitionRuntime';
import type { DefinitionRequest } from '../../definitions/formDefinitions';
import { questionnaireDefault, t, uiLocale } from '../../language/i18n';
import type { CaseDetail } from '../../model/cases';
import type { DraftEnvelope, DraftRow, InterviewPrefill } from '../../model/draft';
import type { ReferenceEntry, ReferenceProject } from '../../model/referenceData';
import type { StoreHandle } from '../../model/storeHandle';
import { isOutOfReach, type Patience, startPatience } from '../../server/network';
import { scopeFor } from '../../server/training';
import {
  profileInterviewerAnswers,
  profileOrNone,
  standalonePrefill,
  standaloneProfileMissing,
  standaloneProfileMissingText,
} from '../../standalone/offlineProfile';
import {
  STANDALONE_DEFAULT_EXTENSIONS,
  STANDALONE_INSTRUMENT_CODE,
  STANDALONE_QUESTIONNAIRE_LOCALES,
  STANDALONE_SITE_ID,
  standaloneDefinition,
  standaloneDraftMismatch,
  standaloneDraftPin,
  standaloneProject,
  standaloneProjectId,
  withInterviewLanguages,
} from '../../standalone/project';
import { projectSmartVaSnapshot, standaloneSmartVaSnapshot } from '../../standalone/smartvaOptions';
import { standaloneTranslationVersion } from '../../standalone/translations';
import { getCase } from '../../store/cases/cases';
import { canStartDeathInterview } from '../../store/cases/deathActions';
import { followRegistration } from '../../store/cases/followRegistration';
import { caseOfRegistration, getRegistration, registeredFor, resolveDraftHost } from '../../store/cases/registrations';
import { deleteMeta, getMeta, setMeta } from '../../store/db/meta';
import { META } from '../../store/db/metaKeys';
import { getDraftRow, isCaseGone, isClosedOnServer } from '../../store/drafts/draftLists';
import { type InterviewerRecall, RECALL_META_KEY } from '../../store/drafts/interviewerRecall';
import { reconcileCaseDraft, syncDraftSnapshot } from '../../sync/drafts/draftSync';
import { isSynchronised, readSyncItem } from '../../sync/drafts/syncItem';
import { fetchCaseDetail } from '../../sync/reference/caseList';
import { draftSyncDefaults, startsDirectly, targetsFrom } from '../../sync/reference/interviewTargets';
import { canUseBundledFallbackForProject, markProjectDefinitionServed } from '../../sync/reference/projectDefinitions';
import { getCachedReferenceData } from '../../sync/reference/referencePack';
import { configFromReference, type DraftConfig, draftConfigKey, usableConfig, withEnvelopeLocale } from './draftConfig';
import { readLocalEnvelope, readServerBasedEnvelope, readStandaloneDraftRow } from './draftRows';
import type { InterviewLoadContext, LoadedInterview } from './loadedInterview';
import { mergeProjectPrefill, registrationPrefill } from './projectPrefill';

/** The family is waiting, and mostly nothing has changed elsewhere. */
const RESUME_PATIENCE_MS = 4_000;

const isDecided = (config: DraftConfig) => Object.hasOwn(config, 'smartva');

export async function loadStandaloneDraft(context: InterviewLoadContext): Promise<void> {
  const { db, account, draftId, lockVersion, router, isCurrent } = context;
  const projectId = standaloneProjectId(account.user_id);
  const [row, stored, recall] = await Promise.all([
    getDraftRow(db, draftId),
    getMeta(db, draftConfigKey(draftId)),
    getMeta<InterviewerRecall>(db, RECALL_META_KEY),
  ]);
  if (row?.completed) return router.back();

  // The app follows the questionnaire's language: a new interview must not take away the one that the user has chosen.
  const locale = row ? 'en' : questionnaireDefault(STANDALONE_QUESTIONNAIRE_LOCALES, uiLocale());
  const translationVersion = standaloneTranslationVersion(locale);
  let config: DraftConfig = usableConfig(stored, projectId) ?? {
    projectId,
    locale,
    enabledExtensions: [...STANDALONE_DEFAULT_EXTENSIONS],
    instrumentCode: STANDALONE_INSTRUMENT_CODE,
    ...(translationVersion !== undefined && { translationVersion }),
  };
  const definition = withInterviewLanguages(await standaloneDefinition(config.enabledExtensions));
  const needsOptions = !isDecided(config);
  const profile = !row || needsOptions ? await profileOrNone() : null;
  let prefill: InterviewPrefill | undefined;
  if (!row) {
    const missing = standaloneProfileMissing(profile);
    if (!profile || missing.length > 0) {
      if (isCurrent()) context.block(standaloneProfileMissingText(missing));
      return;
    }
    prefill = standalonePrefill(profile);
  }
  if (needsOptions) {
    const { version } = definition.instrument;
    config = { ...config, smartva: await standaloneSmartVaSnapshot(profile, config.instrumentCode, version) };
  }

  const interview: Omit<LoadedInterview, 'config'> = {
    db,
    project: standaloneProject(projectId),
    definition,
    accessVersion: lockVersion,
    hasStartedSection: row !== null,
    recall,
    accountName: account.name,
    standalone: true,
    projectId,
    siteId: STANDALONE_SITE_ID,
    binding: { projectId },
  };
  if (row) {
    const texts = await readStandaloneDraftRow(db, draftId);
    if (!texts) throw new Error('draft_missing');
    const envelope = JSON.parse(texts.envelope) as DraftEnvelope;
    config = withEnvelopeLocale(config, envelope);
    prefill = texts.prefill ? (JSON.parse(texts.prefill) ?? undefined) : undefined;
    if (standaloneDraftMismatch(envelope, definition)) {
      if (isCurrent()) context.setLoaded({ ...interview, config, readOnlyData: envelope.data ?? {} });
      return;
    }
    interview.draftPin = standaloneDraftPin(envelope, definition);
  }
  if (!row || needsOptions) await setMeta(db, draftConfigKey(draftId), config);
  if (!isCurrent()) return;
  context.setLoaded({ ...interview, config, prefill, binding: { projectId, ...(prefill && { prefill }) } });
  context.setLocale(config.locale);
}

/** The case as the server has it now, and the interview that belongs to it; undefined once nobody waits for it. */
async function reconcileWithServer(
  { db, account, draftId, isCurrent }: InterviewLoadContext,
  deathId: string,
  row: DraftRow | null,
  projectId: string,
  project: ReferenceProject | undefined,
  cachedCase: CaseDetail | undefined,
) {
  const userId = account.user_id;
  const patience: Patience = row || cachedCase ? startPatience() : (request) => request();
  try {
    const request = () => fetchCaseDetail(userId, db, deathId, { expectedProjectId: projectId });
    const detail = await patience(request).catch((error) => {
      if (row || !cachedCase || !isOutOfReach(error)) throw error;
      return cachedCase;
    });
    if (!isCurrent()) return undefined;
    const defaults = project && (await draftSyncDefaults(project));
    const reconcile = () => reconcileCaseDraft(userId, db, detail, row, draftId, defaults);
    return { detail, ...(await (row ? patience(reconcile) : reconcile())) };
  } catch (error) {
    // The interview that is on the phone goes on.
    if (!row || !isOutOfReach(error)) throw error;
    return { detail: cachedCase, draft: row, conflict: false, imported: false };
  }
}

/**
 * An interview that is resumed from a list, after it may have gone on in the browser or been finished there. When the
 * server doesn't answer soon, or won't, it goes on as it is on the phone.
 */
async function withServerCopy(
  userId: string,
  db: StoreHandle,
  row: DraftRow,
): Promise<{ row: DraftRow | null; conflict: boolean }> {
  const item = await readSyncItem(db, row.id);
  if (!item || !isSynchronised(item)) return { row, conflict: false };
  const patience = startPatience(RESUME_PATIENCE_MS);
  const [{ conflict }] = await Promise.all([
    patience(() => syncDraftSnapshot(userId, db, item)).catch(() => ({ conflict: false })),
    // Whether the death still counts, and what is registered of it now.
    patience(() => fetchCaseDetail(userId, db, row.death_id ?? '')).catch(() => {}),
  ]);
  return { row: await getDraftRow(db, row.id), conflict };
}

async function definitionFor(
  { db, account, isCurrent }: InterviewLoadContext,
  { project_id: projectId, form_options: options }: ReferenceProject,
  config: DraftConfig,
  isOwnConfig: boolean,
  envelope: Partial<DraftEnvelope> | undefined,
): Promise<ResolvedDefinition | undefined> {
  const accountId = account.user_id;
  const cache = createNativeDefinitionCache(db, accountId);
  await cache.initialize();
  if (!isCurrent()) return undefined;
  const request: DefinitionRequest = (path, { ifNoneMatch }) =>
    authedRawRequest(accountId, path, { ifNoneMatch, acceptGzip: true, projectId });
  const instrument = await builtInQuestionnaire(config.enabledExtensions);
  const builtIn = { instrument, instrumentVersion: instrument.version, extensions: config.enabledExtensions };
  const languages = options.narration_languages ?? [];
  const source = {
    accountId,
    projectId,
    request,
    cache,
    narrationLanguageCodes: languages.map(({ code }) => code),
    interviewLanguages: languages,
  };
  if (envelope) {
    return resolveSavedEnvelopeDefinition({
      ...source,
      envelope,
      bundledLegacyDefinitions: [builtIn],
      ...(isOwnConfig && { legacyDefinitionExtensions: config.enabledExtensions }),
    });
  }
  return resolveNewInterviewDefinition({
    ...source,
    options: {
      instrumentVersion: options.instrument_version ?? null,
      definitionSha256: options.definition_sha256 ?? null,
      extensions: options.enabled_extensions ?? [],
    },
    bundledOriginal: builtIn,
    canUseBundledFallback: () => canUseBundledFallbackForProject(accountId, db, projectId),
    onServedDefinition: () => markProjectDefinitionServed(accountId, db, projectId),
  });
}

/** Whether an interview may begin there without a registered death. */
const isOpenPlace = ({ project, units }: ReferenceEntry, siteId: string, orgUnitId = ''): boolean =>
  startsDirectly(project, siteId) &&
  targetsFrom(project, units).some((target) => target.siteId === siteId && (target.orgUnitId ?? '') === orgUnitId);

export async function loadProjectDraft(context: InterviewLoadContext): Promise<void> {
  const { db, account, draftId, params, lockVersion, router, isCurrent } = context;
  const { deathId, clientDeathId, siteId, orgUnitId } = params;
  const userId = account.user_id;
  const withoutSettings = () => context.block(t('referenceDataUnavailable'));

  const [reference, storedRow, storedConfig, cachedCase, registration] = await Promise.all([
    getCachedReferenceData(db),
    getDraftRow(db, draftId),
    getMeta(db, draftConfigKey(draftId)),
    deathId ? getCase(db, deathId) : undefined,
    clientDeathId ? getRegistration(db, clientDeathId) : undefined,
  ]);
  const projectId =
    params.projectId ?? storedRow?.project_id ?? cachedCase?.project_id ?? registration?.project_id ?? undefined;
  context.setTrainingDraft(scopeFor(trainingProjectFor(userId), storedRow?.project_id ?? projectId));
  if (!projectId) return withoutSettings();
  const entry = reference?.projects.find(({ project }) => project.project_id === projectId);

  /** A registration may be sent while it is edited or its interview is being opened: then the interview is its case's. */
  async function leaveForCase(): Promise<boolean> {
    const sentAs = storedRow || deathId || !clientDeathId ? undefined : await caseOfRegistration(db, clientDeathId);
    const { clientDeathId: _, ...others } = params;
    if (sentAs && isCurrent()) router.replace({ pathname: '/form', params: { ...others, deathId: sentAs.death_id } });
    return sentAs !== undefined;
  }
  if (await leaveForCase()) return;

  let row = storedRow;
  let caseDetail: CaseDetail | undefined;
  let imported = false;
  let conflict = false;
  if (deathId) {
    const reconciled = await reconcileWithServer(context, deathId, row, projectId, entry?.project, cachedCase);
    if (!reconciled) return;
    ({ draft: row, detail: caseDetail, imported, conflict } = reconciled);
    if (row && row.id !== draftId) {
      if (isCurrent()) router.replace({ pathname: '/form', params: { ...params, draftId: row.id } });
      return;
    }
    if (!isCurrent()) return;
  } else if (row?.death_id) {
    ({ row, conflict } = await withServerCopy(userId, db, row));
    if (!isCurrent()) return;
  }
  // A new interview under its id would take the place of the finished one.
  if (!row && storedRow?.completed === 0 && !(await getDraftRow(db, draftId))) {
    context.tell(t('interviewAlreadySubmitted'));
    return router.back();
  }

  context.holdDraft(projectId);
  const host = await resolveDraftHost(db, draftId, { ...params, projectId });
  if (!isCurrent()) return;
  const caseTakesInterviews = Boolean(caseDetail?.prefill) && canStartDeathInterview(caseDetail?.state);
  const mayNotStart =
    !row && ((deathId && !caseTakesInterviews) || (clientDeathId && registration?.state !== 'pending'));
  if (!host || host === 'completed' || mayNotStart) {
    if (!(await leaveForCase())) router.back();
    return;
  }

  if (!entry) return withoutSettings();
  const { project } = entry;
  const user = reference?.bootstrap.user;
  if (clientDeathId && registration && user) {
    host.prefill = registrationPrefill(project, registration, user);
    host.binding = { ...host.binding, prefill: host.prefill };
  }

  const knownConfig = usableConfig(storedConfig, projectId);
  const isOwnConfig = row !== null && knownConfig !== undefined;
  const isFromServer = imported || Boolean(row?.server_draft_id && row.base_updated_at);
  if (row && !isOwnConfig && !isFromServer) return withoutSettings();
  const startsAnew = !row && !deathId && !clientDeathId;
  if (startsAnew && siteId && !isOpenPlace(entry, siteId, orgUnitId)) return withoutSettings();

  let config = knownConfig ?? configFromReference(project);
  if (!isOwnConfig && !isDecided(config)) {
    config = { ...config, smartva: projectSmartVaSnapshot(project.smartva_targets, host) };
  }
  const baseMoved = Boolean(row?.server_draft_id) && row?.base_updated_at !== storedRow?.base_updated_at;
  const readEnvelope = isFromServer ? readServerBasedEnvelope : readLocalEnvelope;
  const envelope = row ? await readEnvelope(db, draftId) : undefined;
  if (envelope) config = withEnvelopeLocale(config, envelope);

  const definition = await definitionFor(context, project, config, isOwnConfig || isFromServer, envelope);
  if (!definition || !isCurrent()) return;
  if (!isOwnConfig || isFromServer || conflict || baseMoved) {
    await setMeta(db, draftConfigKey(draftId), config);
    if (!isCurrent()) return;
  }

  // A direct interview's draft keeps no prefill: what the project locks comes from its policy at every opening.
  const isDirect = !host.binding.deathId && !host.binding.clientDeathId;
  if (!host.prefill && (isDirect || (siteId && !caseDetail))) {
    host.prefill = mergeProjectPrefill(project, host.orgUnitId);
  }
  const followed = row && (await followRegistration(db, draftId, await registeredFor(db, row)));
  if (followed) host.prefill = followed.prefill;
  const recall = await getMeta<InterviewerRecall>(db, RECALL_META_KEY);
  const profileAnswers = profileInterviewerAnswers(await profileOrNone(), user?.name);
  const wasReplaced = (await getMeta(db, META.replacedByNewer + draftId)) === true;
  if (!isCurrent()) return;
  context.setLoaded({
    db,
    project,
    config,
    definition,
    accessVersion: lockVersion,
    hasStartedSection: Boolean(envelope?.currentSection),
    recall,
    profileAnswers,
    accountName: user?.name,
    changedElsewhere: conflict || wasReplaced,
    differsFromRegistration: followed?.isUnclear,
    closedOnServer: isClosedOnServer(row),
    caseGone: isCaseGone(row),
    ...host,
  });
  context.setLocale(config.locale);
  if (wasReplaced) await deleteMeta(db, [META.replacedByNewer + draftId]).catch(() => {});
}
