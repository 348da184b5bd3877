import { authedRawRequest } from '../../accounts/authedRequest';
import { builtInQuestionnaire } from '../../definitions/builtInQuestionnaire';
import { createNativeDefinitionCache } from '../../definitions/definitionCache';
import { type ResolvedDefinition, resolveSavedEnvelopeDefinition } from '../../definitions/formDefinitionRuntime';
import type { RevisionRow } from '../../model/revision';
import type { StoreHandle } from '../../model/storeHandle';
import { markProjectDefinitionServed } from '../../sync/reference/projectDefinitions';
import type { RevisionProject } from './revisionRules';

/**
 * The very definition that the interview was made with. One made on the built-in questionnaire carries no pin, and
 * opens only on the phone that remembers its extensions.
 */
export async function resolveRevisionInstrument(
  accountId: string,
  db: StoreHandle,
  { envelope, config }: Pick<RevisionRow, 'envelope' | 'config'>,
  { project_id: projectId, form_options: options }: RevisionProject,
): Promise<ResolvedDefinition> {
  const languages = options.narration_languages ?? [];
  const extensions = config?.enabledExtensions;
  // Building it takes a while, and a pinned interview never uses it.
  const builtIn = envelope.definitionSha256 === undefined && (await builtInQuestionnaire(extensions ?? []));
  const cache = createNativeDefinitionCache(db, accountId);
  await cache.initialize();
  const definition = await resolveSavedEnvelopeDefinition({
    accountId,
    projectId,
    envelope,
    request: (path, { ifNoneMatch }) => authedRawRequest(accountId, path, { ifNoneMatch, acceptGzip: true, projectId }),
    cache,
    narrationLanguageCodes: languages.map(({ code }) => code),
    interviewLanguages: languages,
    bundledLegacyDefinitions: builtIn
      ? [{ instrument: builtIn, instrumentVersion: builtIn.version, extensions: extensions ?? [] }]
      : [],
    legacyDefinitionExtensions: extensions,
  });
  if (definition.provenance === 'served') await markProjectDefinitionServed(accountId, db, projectId);
  return definition;
}
