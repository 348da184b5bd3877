/** The medical certificate of cause of death in the shape that DORIS reads. An unset field is absent. */
import { isRecord, type JsonObject, recordsOf } from '../../lib/guards';

export type DorisCondition = {
  Text: string;
  /** A code or an expression; absent, with its URI, for uncoded text. */
  Code?: string;
  LinearizationURI?: string;
  FoundationURI?: string;
  /** From onset to death, as an ISO 8601 duration; the same on every condition of a line. */
  Interval?: string;
};

export type DorisLine = { Conditions: DorisCondition[] };

/** Coded answers are numbers, and 0 is an answer. */
export type DorisSections = {
  AdministrativeData: { Sex?: number; DateBirth?: string; DateDeath?: string; EstimatedAge?: string };
  MannerOfDeath: {
    MannerOfDeath?: number;
    DateOfExternalCauseOrPoisoning?: string;
    DescriptionExternalCause?: string;
    /** Spelt as DORIS spells it. */
    PlaceOfOccuranceExternalCause?: number;
  };
  FetalOrInfantDeath: {
    MultiplePregnancy?: number;
    Stillborn?: number;
    /** Hours survived. */
    DeathWithin24h?: number;
    BirthWeight?: number;
    PregnancyWeeks?: number;
    AgeMother?: number;
    PerinatalDescription?: string;
  };
  MaternalDeath: { WasPregnant?: number; TimeFromPregnancy?: number; PregnancyContribute?: number };
  Surgery: { WasPerformed?: number; Date?: string; Reason?: string };
  Autopsy: { WasRequested?: number; Findings?: number };
};

export type SectionName = keyof DorisSections;

export type DorisCertificate = Partial<DorisSections> & {
  ICDVersion?: string;
  ICDMinorVersion?: string;
  /** The chain of events; the first line is the immediate cause. */
  Part1?: DorisLine[];
  Part2?: DorisLine;
};

/** The underlying cause that a coder confirmed. */
export type SelectedCause = { code: string; title: string; uri: string; causingConditionUnknown?: true };

// Certificates come from servers and drafts unchecked, so they are read through these.

export const recordOf = (value: unknown): JsonObject => (isRecord(value) ? value : {});

export const sectionOf = (certificate: unknown, name: SectionName): JsonObject => recordOf(recordOf(certificate)[name]);

export const linesOf = (certificate: unknown) => recordsOf(recordOf(certificate).Part1) as DorisLine[];

export const conditionsOf = (line: unknown) => recordsOf(recordOf(line).Conditions) as DorisCondition[];
