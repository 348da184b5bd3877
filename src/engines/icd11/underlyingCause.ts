// Whether the chosen cause may stand as the underlying cause of this death.
import {
  type AgeRestriction,
  type AllowabilityIndex,
  ageRestrictionConfirmation,
  type CodingContext,
  checkAllowability,
} from '../../coding/icd11/allowability';
import { recordOf } from '../../coding/icd11/certificate';
import {
  causingConditionUnknownError,
  extractIcd11CodeExpression,
  firstStem,
  INVALID_EXPRESSION_MESSAGE,
  icd11PrimaryStem,
  isCluster,
} from '../../coding/icd11/codeSyntax';
import { localDateTimeWithOffset } from '../../lib/deviceTime';
import { isText, type JsonObject } from '../../lib/guards';
import { SELECT_A_CODE } from './dorisHandlers';
import { WHO_RELEASE, type WhoEngineApi, WhoUnavailableError } from './whoEngineApi';

/**
 * What the verdict needs apart from the cause itself: the rules, the patient they are applied to,
 * and who answers for an exception.
 */
export interface OfflineAllowability {
  index: AllowabilityIndex;
  context: CodingContext;
  /** The coder's user id, recorded with an age confirmation. */
  confirmedBy: string;
}

/**
 * "blocked" is final for this cause, while "age_confirm" can be lifted by saving again with the
 * confirmation set.
 */
export class OfflineAllowabilityError extends Error {
  readonly kind: 'blocked' | 'age_confirm';
  /** What the coder has to confirm; only with "age_confirm". */
  readonly restriction: AgeRestriction | undefined;
  constructor(kind: 'blocked' | 'age_confirm', message: string, restriction?: AgeRestriction) {
    super(message);
    this.name = 'OfflineAllowabilityError';
    this.kind = kind;
    this.restriction = restriction;
  }
}

const blocked = (message: string) => new OfflineAllowabilityError('blocked', message);

/**
 * Checks with the engine that a cluster exists before its stem is judged.
 */
async function clusterStem(api: WhoEngineApi, expression: string, first: string): Promise<string> {
  const info = await api.codeinfo(expression).catch((error) => {
    // Unavailability becomes an error of another kind, so that it isn't taken for a verdict on the
    // code. Other errors pass unchanged.
    throw error instanceof WhoUnavailableError ? new Error('icd11_unavailable') : error;
  });
  // The record must carry the expression exactly as written. If it names a stem code, that must be
  // the first stem; if not, a stem URI as text is enough.
  const isKnown = info?.code === expression && (info.stemCode ? info.stemCode === first : isText(info.stemId));
  if (!isKnown) throw blocked(INVALID_EXPRESSION_MESSAGE);
  return icd11PrimaryStem(info, first);
}

/** Resolves to the part of the coding's provenance that records the verdict. `body` is the editor's save body. */
export async function judgeUnderlyingCause(
  api: WhoEngineApi,
  { index, context, confirmedBy }: OfflineAllowability,
  causeText: string,
  body: JsonObject,
) {
  const expression = extractIcd11CodeExpression(causeText);
  const first = expression && firstStem(expression);
  if (!expression || !first) throw blocked(SELECT_A_CODE);
  // Only a cluster costs an engine call. A single code goes to the allowability check as it is.
  const stem = isCluster(expression) ? await clusterStem(api, expression, first) : first;

  // The verdict is on the stem, not on the whole expression. Outright refusals are raised before
  // the age question, so the coder isn't asked to confirm a cause that would be blocked anyway.
  const verdict = checkAllowability(index, stem, context);
  if (verdict.status === 'blocked') throw blocked(verdict.message);
  const isCauseUnknown = body.causing_condition_unknown === true;
  // Stays false unless the coder marked the causing condition as unknown; otherwise it holds the
  // message when the expression contradicts that mark.
  const contradiction = isCauseUnknown && causingConditionUnknownError(expression);
  if (contradiction) throw blocked(contradiction);
  const restriction = verdict.status === 'age_confirm' ? verdict.restriction : undefined;
  // Only a true boolean confirms. The error carries the restriction, so the caller can show what
  // has to be confirmed.
  if (restriction && body.age_restriction_confirmed !== true) {
    const message = `${restriction.code} is not selectable for this submission.`;
    throw new OfflineAllowabilityError('age_confirm', message, restriction);
  }

  // DORIS's warning is recorded with an age confirmation only; without a restriction it isn't
  // used.
  const { warning } = recordOf(recordOf(body.doris_result).result);
  // Keeps both the full expression and the stem that was judged, with the version of the rules
  // applied. The two optional entries are absent, not false, when they don't apply.
  return {
    allowability: { rules: index.version, release: index.release },
    antecedent: {
      code: expression,
      primary_stem: stem,
      release: WHO_RELEASE,
      ...(isCauseUnknown && { causing_condition_unknown: true }),
      ...(restriction && {
        age_restriction_confirmation: ageRestrictionConfirmation(
          restriction,
          confirmedBy,
          localDateTimeWithOffset(),
          warning,
        ),
      }),
    },
  };
}
