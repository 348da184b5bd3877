/*
 * Puts the questionnaire of a revision into the interview's language: the translation pack is
 * looked up by the revision's config and applied to the given instrument.
 */
import type { InstrumentDefinition } from '@corvelle/quellform/surface';
import type { StoreHandle } from '../../model/storeHandle';
import { translationsForDraft } from '../../sync/reference/questionnaireTranslations';
import { applyTranslations } from '../loading/translations';
import type { DisplayInstrument } from '../loading/useDisplayInstrument';
import type { RevisionConfig, RevisionProject } from './revisionRules';

interface RevisionSetup {
  db: StoreHandle;
  project: RevisionProject;
  config: RevisionConfig;
  instrument: InstrumentDefinition;
}

/** The questionnaire in the language in which the interview was held. */
export async function translateRevision(userId: string, setup: RevisionSetup): Promise<DisplayInstrument> {
  const { db, project, config, instrument } = setup;
  const { projectId, instrumentCode, locale, translationVersion } = config;
  // The project's present version for this locale goes along with the one in the config; it is
  // undefined when the project lists none.
  const current = project.form_options.translation_versions?.[locale];
  const pack = await translationsForDraft(userId, db, projectId, instrumentCode, locale, translationVersion, current);
  // English counts as complete without a pack, so 'hi' without one gives fallsBack true, and 'en'
  // false.
  return { instrument: applyTranslations(instrument, pack, locale), locale, fallsBack: locale !== 'en' && !pack };
}
