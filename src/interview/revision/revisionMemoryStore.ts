/*
 * Holds one draft in memory and guards the metadata that a save from the form must not change. The
 * constructor splits that metadata off into retained, and save lays it over whatever comes in. The
 * id of the held draft decides: load, save and remove ignore any other.
 */
import type { DraftEnvelope } from '../../model/draft';

type Retained = Pick<
  DraftEnvelope,
  | 'instrumentVersion'
  | 'startedAt'
  | 'completedAt'
  | 'locale'
  | 'translation_version'
  | 'definitionSha256'
  | 'definitionExtensions'
>;

/** The form's draft store while a submitted interview is revised online: one draft, in memory only. */
export class RevisionMemoryStore {
  private draft: DraftEnvelope | undefined;
  /** What the form knows nothing of, and would drop with its first save. */
  private readonly retained: Retained;

  constructor(record: DraftEnvelope) {
    const { instrumentVersion, startedAt, completedAt, locale, translation_version } = record;
    const { definitionSha256, definitionExtensions } = record;
    this.draft = { ...record };
    // Absent fields are left out, not stored as undefined, because spreading an undefined value in
    // save would overwrite the draft's own.
    this.retained = {
      instrumentVersion,
      ...(startedAt && { startedAt }),
      ...(completedAt && { completedAt }),
      ...(locale && { locale }),
      ...(translation_version !== undefined && { translation_version }),
      ...(definitionSha256 !== undefined && { definitionSha256 }),
      ...(definitionExtensions !== undefined && { definitionExtensions: [...definitionExtensions] }),
    };
  }

  load(id: string): DraftEnvelope | undefined {
    return this.draft?.id === id ? this.draft : undefined;
  }

  save(draft: DraftEnvelope): void {
    // The order of the spreads matters: retained comes last and wins. Once the draft is removed,
    // load finds nothing and a late save cannot bring it back.
    if (this.load(draft.id)) this.draft = { ...draft, ...this.retained };
  }

  remove(id: string): void {
    if (this.load(id)) this.draft = undefined;
  }

  getCurrent(): DraftEnvelope | undefined {
    return this.draft;
  }

  setLocaleMetadata(locale: string, translationVersion: number): void {
    if (!this.draft) return;
    const language = { locale, translation_version: translationVersion };
    Object.assign(this.draft, language);
    // Without this second write the next save would put the old language back.
    Object.assign(this.retained, language);
  }
}
