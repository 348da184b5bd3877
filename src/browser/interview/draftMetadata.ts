// What a draft says of itself besides its answers: language, definition and workflow.
import { parseTime } from '../../lib/dates';
import {
  type DefinitionPin,
  type DraftEnvelope,
  type WorkflowTimelineEvent,
  withDefinitionPin,
} from '../../model/draft';
import { malformedReply } from '../../model/errors';
import { workflowTimeline } from '../../store/drafts/workflowTimeline';
import { serialise } from './draftSections';

export interface LocaleMetadata {
  locale?: string | undefined;
  translationVersion?: number | undefined;
}

const pinText = (pin: DefinitionPin | null) =>
  serialise(pin && [pin.instrumentVersion, pin.definitionSha256, pin.definitionExtensions]);

export const sameOptionalDefinitionPin = (one: DefinitionPin | null, other: DefinitionPin | null): boolean =>
  pinText(one) === pinText(other);

export const metadataText = ({ locale, translationVersion }: LocaleMetadata, pin: DefinitionPin | null) =>
  serialise([locale, translationVersion, pinText(pin)]);

export function metadataOf(
  draft: DraftEnvelope,
  { locale, translationVersion }: LocaleMetadata,
  pin: DefinitionPin | null,
  workflowTimelineV1: WorkflowTimelineEvent[],
) {
  const { schemaVersion, formVersion, instrumentId, instrumentVersion, createdAt, updatedAt } = draft;
  const meta = { schemaVersion, formVersion, instrumentId, instrumentVersion, createdAt, updatedAt };
  return { ...withDefinitionPin(meta, pin), locale, translation_version: translationVersion, workflowTimelineV1 };
}

export function timelineOf({ workflowTimelineV1, createdAt }: Partial<DraftEnvelope>): WorkflowTimelineEvent[] {
  const started = Number.isNaN(parseTime(createdAt)) ? [] : [{ event: 'interview_started', at: createdAt }];
  try {
    return workflowTimeline(workflowTimelineV1 ?? started);
  } catch {
    throw malformedReply();
  }
}
