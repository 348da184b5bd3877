// The underlying cause of death, by a short form of the ICD's selection steps over our own tables.
import {
  ageOf,
  type Certificate,
  entriesOf,
  isStillbirth,
  type Mention,
  mentionOf,
  mentionsOf,
  PART_2,
} from './certificate';
import {
  canBeDueTo,
  EXTERNAL,
  FETAL_DEATH,
  INJURY,
  isObviouslyDueTo,
  MATERNAL,
  TRIVIAL,
  USUAL_AGES,
  within,
  yieldsTo,
} from './relations';
import { uriOf, uriOfExpression } from './terms';

type Log = (rule: string, sentence: string) => void;

const PRACTICE_NOTICE = "Selected by practice rules, not by WHO's DORIS. Not for real deaths.";
const FIRST_WEEK_DAYS = 7;

/** By the certificate's number for the manner of death: its name, and the causes that fit it. */
const MANNERS: Record<number, [string, string]> = {
  0: ['Disease', '1A00-MH2Y RA00-RA26'],
  1: ['Accident', 'PA00-PB6Z PJ00-PJ0Z'],
  2: ['Intentional self harm', 'PB80-PD3Z'],
  3: ['Assault', 'PD50-PF2Z'],
};

const named = ({ code, stem }: Mention) => `${code} (${stem.title})`;
const isIn = (ranges: string) => (mention: Mention) => within(mention.stem.id, ranges);
/**
 * The arguments change places here: canBeDueTo takes the effect first.
 */
const causes = (cause: Mention, effect: Mention) => canBeDueTo(effect.stem.id, cause.stem.id);

/** SP1 to SP5. Part II stands in only when Part I is empty. */
function startingPoint([first, ...others]: [Mention, ...Mention[]], log: Log): Mention {
  const take = (rule: string, mention: Mention, why: string) => {
    log(rule, `${named(mention)} ${why}.`);
    return mention;
  };
  if (others.length === 0) return take('SP1', first, 'is the only condition');
  // Mentions come in certificate order, so with a coded condition in Part I, first belongs to Part
  // I. Otherwise this list is empty, and first comes from Part II and is taken by SP2.
  const part1 = [first, ...others].filter(({ line }) => line !== PART_2);
  const lowest = part1.find(({ line }) => line === part1.at(-1)?.line) ?? first;
  if (lowest === first) return take('SP2', first, 'is the first condition on the only line in use');
  // Conditions that share the lowest line are not tested, since they do not stand above it.
  if (part1.every((above) => above.line === lowest.line || causes(lowest, above))) {
    return take('SP3', lowest, 'is on the lowest line and can cause everything above it');
  }
  // Walks down from an effect to the nearest lower line with a coded condition, and goes on from
  // the first one there that can cause it. Each call moves to a lower line, so the walk ends. With
  // 8B00 over BA00 over 2C12, BA00 can cause 8B00 but 2C12 cannot cause BA00, so the origin is
  // BA00 by SP4.
  const originOf = (effect: Mention): Mention => {
    const nextLine = part1.find(({ line }) => line > effect.line)?.line;
    const cause = part1.find((mention) => mention.line === nextLine && causes(mention, effect));
    return cause ? originOf(cause) : effect;
  };
  const origin = originOf(first);
  if (origin !== first) return take('SP4', origin, `begins the sequence that ends in ${first.code}`);
  return take('SP5', first, 'is the first condition, and no sequence leads to it');
}

/** A step that moves from the condition taken to another one on the certificate. */
interface Move {
  /**
   * The rule goes to the log, and the reason is placed between the name of the new condition and
   * the code of the old one.
   */
  rule: string;
  applies(taken: Mention, other: Mention): boolean;
  why: string;
}

const OBVIOUS_CAUSE: Move = {
  rule: 'SP6',
  // The cause must stand on the same line or lower. Part II counts as lowest, so a cause there is
  // accepted too.
  applies: (taken, other) => other.line >= taken.line && isObviouslyDueTo(taken.stem.id, other.stem.id),
  why: 'is an obvious cause of',
};
const SPECIAL_INSTRUCTION: Move = {
  rule: 'M1',
  // Unlike SP6, this ignores the lines: with BA00 taken, BA01 replaces it wherever it is
  // mentioned.
  applies: (taken, other) => yieldsTo(taken.stem.id, other.stem.id),
  why: 'is mentioned, and takes the place of',
};
const MORE_EXACT: Move = {
  rule: 'M2',
  applies: ({ stem }, other) =>
    stem.id.endsWith('Z') && other.stem.parent === stem.parent && !other.stem.id.endsWith('Z'),
  why: 'says more exactly what is meant by',
};

/** Repeats the moves until none applies; never returns to a condition that it has left. */
function follow(moves: Move[], taken: Mention, mentions: Mention[], log: Log): Mention {
  // Dropping the condition taken makes the list shorter with each move, which is what ends the
  // recursion.
  const others = mentions.filter((mention) => mention !== taken);
  // The order of the moves is their priority, and after a move the search starts again with the
  // first of them.
  for (const { rule, applies, why } of moves) {
    const next = others.find((other) => applies(taken, other));
    if (!next) continue;
    log(rule, `${named(next)} ${why} ${taken.code}.`);
    return follow(moves, next, others, log);
  }
  return taken;
}

/** SP1 to SP8. */
function tentativeCause(mentions: [Mention, ...Mention[]], log: Log): Mention {
  const taken = follow([OBVIOUS_CAUSE], startingPoint(mentions, log), mentions, log);
  const [next, ...rest] = mentions.filter((mention) => mention !== taken);
  // The last condition left is kept, even if it is ill-defined or trivial.
  if (!next) return taken;
  const betterDefined = [next, ...rest].filter(({ stem }) => !stem.illDefined);
  if (betterDefined.length === 0) return taken;
  if (taken.stem.illDefined) log('SP7', `${named(taken)} is ill-defined: starting again without it.`);
  else if (isIn(TRIVIAL)(taken) && !betterDefined.some((other) => other.line < taken.line && causes(taken, other))) {
    log('SP8', `${named(taken)} is unlikely to cause death: starting again without it.`);
  } else return taken;
  // The restart has one condition fewer, so it ends. Line numbers stay as they were, and the steps
  // already logged remain in the report.
  return tentativeCause([next, ...rest], log);
}

const mentionsPregnancy = ({ MaternalDeath }: Certificate, mentions: Mention[]) =>
  MaternalDeath?.WasPregnant === 1 || mentions.some(isIn(MATERNAL));

/** M4. An external cause comes back with the injury that it caused. */
function finalCause(taken: Mention, mentions: Mention[], certificate: Certificate, log: Log): Mention {
  if (isIn(`${INJURY} ${EXTERNAL}`)(taken)) {
    // The condition taken is searched first, so it wins over other mentions of its kind.
    const external = [taken, ...mentions].find(isIn(EXTERNAL));
    const injury = [taken, ...mentions].find(isIn(INJURY));
    // With no injury, or with a code that is already joined, the external cause returns as it is.
    // With no external cause, the injury itself stays.
    if (!external || !injury || external.code.includes('/')) return external ?? taken;
    log('M4', `${named(external)} is the external cause, and ${named(injury)} the main injury.`);
    // Only the code is extended: PA00 with NA07 becomes "PA00/NA07", while the stem remains that
    // of the external cause.
    return { ...external, code: `${external.code}/${injury.code}` };
  }
  if (!mentionsPregnancy(certificate, mentions)) return taken;
  // A missing answer counts as a contribution. Only an explicit 0 keeps maternal conditions
  // elsewhere on the certificate from replacing the one taken.
  const contributed = certificate.MaternalDeath?.PregnancyContribute !== 0;
  const maternal = [taken, ...(contributed ? mentions : [])].find(isIn(MATERNAL));
  if (maternal) log('M4', `${named(maternal)} is a condition of pregnancy, childbirth or the puerperium.`);
  else log('M4', 'If the pregnancy contributed to the death, a code of chapter 18 is needed.');
  return maternal ?? taken;
}

/** The app recognises most of these by their wording, which is DORIS's. */
function warningsFor(cause: Mention, mentions: Mention[], certificate: Certificate): string[] {
  const { id } = cause.stem;
  const age = isStillbirth(certificate) ? undefined : ageOf(certificate);
  // A manner that is absent or not in the table leaves both values undefined, which turns the
  // manner warning off.
  const [manner, fitting] = MANNERS[certificate.MannerOfDeath?.MannerOfDeath ?? -1] ?? [];
  // The lower limit is included and the upper one is not: 1C15 is usual at "P27D" and unusual at
  // "P28D".
  const isUnusualAtAge =
    age && USUAL_AGES.some(([ranges, from, until]) => within(id, ranges) && (age.least < from || age.least >= until));
  // Conditions that do not hold leave a value that is not a string, and the filter at the end
  // drops it. The limit on the greatest age keeps out coarse ages: "P0Y" starts at 0 days but
  // reaches 365.25, so it gives no first-week warning.
  return [
    ...entriesOf(certificate).map((entry) => !mentionOf(entry) && `"${entry.Text}" has no code and was left out.`),
    age &&
      age.least < FIRST_WEEK_DAYS &&
      age.most <= 2 * FIRST_WEEK_DAYS &&
      'The age is between day 0 and day 6 after birth. Manual check is recommended for perinatal conditions.',
    mentionsPregnancy(certificate, mentions) &&
      'Pregnancy, childbirth, or puerperium is mentioned on the certificate.\nM4 may have been applied.',
    (isStillbirth(certificate) || within(id, FETAL_DEATH)) &&
      'M1: Manual check is needed see Special instructions on fetal death in the reference guide (2.21.8.4).',
    within(id, FETAL_DEATH) &&
      `M1: ${id} is not to be used if the underlying cause is known or other specific conditions apply.`,
    within(id, EXTERNAL) &&
      !cause.code.includes('/') &&
      `No injury found to postcoordinate with the TUC - ${cause.code}.`,
    within(id, INJURY) && `${id} is an injury. Add the external cause that brought it about, and select that.`,
    fitting &&
      !within(id, `${fitting} ${INJURY}`) &&
      `The selected underlying cause of death - ${cause.code} - is inconsistent with the reported manner of death - ${manner}.`,
    isUnusualAtAge && `${id} is unusual at this age.`,
  ].filter((warning) => typeof warning === 'string');
}

export function selectUnderlyingCause(certificate: Certificate) {
  const [first, ...others] = mentionsOf(certificate);
  // A rejection has the same fields as a normal result, with the code fields empty, so a caller
  // can read both alike.
  if (!first) {
    const nothing = { code: '', stemCode: '', uri: '', stemURI: '', tabularReport: '', warning: '' };
    return { ...nothing, report: PRACTICE_NOTICE, reject: true, error: 'No condition on the certificate has a code.' };
  }
  const mentions: [Mention, ...Mention[]] = [first, ...others];
  const steps: [string, string][] = [];
  const log: Log = (rule, sentence) => void steps.push([rule, sentence]);

  // The tentative cause is worked out first, as an argument, so its steps are logged before these.
  // The moves then search all mentions again, including those that SP7 or SP8 set aside.
  const modified = follow(
    [SPECIAL_INSTRUCTION, MORE_EXACT, OBVIOUS_CAUSE],
    tentativeCause(mentions, log),
    mentions,
    log,
  );
  const cause = finalCause(modified, mentions, certificate, log);
  // The two codes differ after a join: code holds the whole expression and stemCode just its stem.
  return {
    code: cause.code,
    stemCode: cause.stem.id,
    uri: uriOfExpression(cause.code),
    stemURI: uriOf(cause.stem),
    report: [PRACTICE_NOTICE, ...steps.map((step) => step.join(': ')), `Underlying cause: ${named(cause)}.`].join('\n'),
    tabularReport: steps.map((step, index) => [index + 1, ...step].join(';')).join('\n'),
    reject: false,
    error: '',
    warning: warningsFor(cause, mentions, certificate)
      .map((line) => `${line}\n`)
      .join(''),
  };
}
