import { isFilledText, isRecord } from '../../lib/guards';
import { type CsrfContext, malformedReply } from '../../model/errors';
import { startDraft } from '../../server/browser/intakeRequests';

export interface DraftPlace {
  project_id: string;
  site_id: string;
  org_unit_id?: string | null | undefined;
  death_id?: string;
}

/** Gives the id of the new draft. */
export async function startDraftAt(draftsLink: string, place: DraftPlace, csrf: CsrfContext): Promise<string> {
  const { draft } =
    (await startDraft(draftsLink, { ...place, org_unit_id: place.org_unit_id || undefined }, csrf)) ?? {};
  if (!isRecord(draft) || !isFilledText(draft.draft_id)) throw malformedReply();
  return draft.draft_id;
}
