/**
 * The evaluator of the questionnaire's expression language. Each tree is turned into functions once;
 * an interview then only calls them.
 *
 * A question without an answer reads as the empty text. Arithmetic on it stays the empty text, so that no
 * calculation ever leaves a NaN among the answers, and a comparison with it is false ("!=": true).
 */
import type { AnswerMap, ExpressionNode } from './types';
import { isEmpty } from './values';

export { parseExpression } from './expressionParser';

/**
 * The same object is handed unchanged through every nested evaluator. It is read in two places,
 * the node for "." and `today()`, so expressions with neither give the same value with or without
 * it.
 */
interface EvaluationContext {
  /** The answer under check, read as ".". */
  currentValue?: unknown;
  /** The time for `today()`; the current time when absent. */
  now?: Date | number | undefined;
}

/**
 * A built tree holds no answers: they come in anew with each call, so one evaluator serves any
 * number of answer maps.
 */
export type Evaluator = (answers: AnswerMap, context?: EvaluationContext) => unknown;

/**
 * Milliseconds in a day of 24 hours. Dividing a UTC time by it gives a whole number at midnight:
 * 1970-01-02 is 86,400,000 / 86,400,000 = 1.
 */
const DAY = 86_400_000;
/**
 * Checks the shape alone: "2024-13-01" passes here and turns into NaN later, in `Date.parse`. A
 * plain number such as "2024" doesn't match, so it stays a number in sums.
 */
const ISO_DATE = /^\d{4}-\d{2}-\d{2}(?:T.*)?$/;

const pad = (value: number, length: number) => String(value).padStart(length, '0');

/** The local calendar date of a moment, "YYYY-MM-DD". */
export function formatLocalDate(time: Date | number): string {
  // Takes a `Date` or a millisecond count alike. The getters below are the local ones, so near
  // midnight the result can differ from the UTC date that `toISOString` would give.
  const date = new Date(time);
  // `getMonth` counts from 0, hence the 1 added. The padding keeps the texts in calendar order
  // when `order` compares them: "2024-09-05" sorts before "2024-10-01", which "2024-9-5" would
  // not.
  return `${pad(date.getFullYear(), 4)}-${pad(date.getMonth() + 1, 2)}-${pad(date.getDate(), 2)}`;
}

/**
 * The text form that `equal`, `isSelected`, `string-length` and `regex` work on. A list becomes
 * its items joined by spaces, so ['a', 'b'] reads as "a b", and a missing value has length 0.
 */
function toText(value: unknown): string {
  if (typeof value === 'string') return value;
  if (value === undefined || value === null) return '';
  return Array.isArray(value) ? value.join(' ') : String(value);
}

/** NaN for everything that is no finite number. */
function toNumber(value: unknown): number {
  // `Number('')` and `Number('  ')` are 0, so without this line a blank text would count as a real
  // zero in sums and comparisons.
  if (typeof value === 'string' && value.trim() === '') return Number.NaN;
  // `typeof null` is "object" too, so null gives NaN here and not the 0 that `Number(null)`
  // returns. Lists are kept out for the same reason: `Number(['5'])` would be 5.
  const number = typeof value === 'object' ? Number.NaN : Number(value);
  return Number.isFinite(number) ? number : Number.NaN;
}

/** Days since 1970 of a date text, counted in UTC so that no clock change shortens a day; NaN for other values. */
function toDays(value: unknown): number {
  // A time of day leaves a fraction: "1970-01-02T12:00:00Z" gives 1.5, while "1970-01-02" gives 1.
  return typeof value === 'string' && ISO_DATE.test(value) ? Date.parse(value) / DAY : Number.NaN;
}

/**
 * The way back from `toDays`. NaN or a day count outside the range of `Date` gives the empty text,
 * so callers can pass a failed sum straight in.
 */
function fromDays(days: number): string {
  // Rounding down drops the time of day, also before 1970: -0.5 becomes -1 and so 1969-12-31,
  // where cutting off the fraction would give 1970-01-01.
  const date = new Date(Math.floor(days) * DAY);
  // `toISOString` throws a RangeError on an invalid date, so the check has to come first.
  return Number.isNaN(date.getTime()) ? '' : date.toISOString().slice(0, 10);
}

// "+ 0" turns a negative zero into zero.
const finite = (value: number) => (Number.isFinite(value) ? value + 0 : '');

/**
 * The steps run from strict to loose. Emptiness is settled first, because two missing answers must
 * not count as equal; "!=" in `buildBinary` is the exact opposite of this result.
 */
function equal(left: unknown, right: unknown): boolean {
  if (isEmpty(left) || isEmpty(right)) return false;
  // Two texts compare letter by letter, so "5" and "5.0" differ. Lists are left out because `===`
  // on them compares identity, not content.
  if (typeof left === typeof right && typeof left !== 'object') return left === right;
  // With a number on one side the other is read as a number: 5 equals "5.0". Text that is no
  // number gives NaN, and NaN equals nothing, so 5 = 'abc' is false.
  if (typeof left === 'number' || typeof right === 'number') return toNumber(left) === toNumber(right);
  // Left for lists and other mixed kinds: ['a', 'b'] equals the text "a b", and the order of the
  // items counts.
  return toText(left) === toText(right);
}

/** Below zero, zero or above zero as left stands to right; NaN when they can't be compared. */
function order(left: unknown, right: unknown): number {
  // The sign of the difference is the whole answer, so 3 against 5 gives -2, which "<" and "<="
  // accept.
  if (typeof left === 'number' && typeof right === 'number') return left - right;
  // NaN makes "<", "<=", ">" and ">=" all false, which is how a comparison with a missing answer
  // fails in either direction.
  if (isEmpty(left) || isEmpty(right)) return Number.NaN;
  // Numbers come before text, so that "10" against "9" gives 1. As texts, "10" would sort before
  // "9".
  const difference = toNumber(left) - toNumber(right);
  // Two texts that aren't both numbers go on to the text comparison, as "2024-01-05" and
  // "2024-02-01" do. A number against such a text stops here with NaN.
  if (!Number.isNaN(difference) || typeof left !== 'string' || typeof right !== 'string') return difference;
  // Dates and times are written so that their texts compare in calendar order.
  return left < right ? -1 : left > right ? 1 : 0;
}

/**
 * Adds numbers, or days to a date on either side: "2024-02-28" + 2 gives "2024-03-01". It doesn't
 * join texts: '2' + '3' is 5 and 'a' + 'b' is the empty text.
 */
function add(left: unknown, right: unknown): unknown {
  if (isEmpty(left) || isEmpty(right)) return '';
  const leftDays = toDays(left);
  // The other side must be a number of days. A second date is NaN to `toNumber`, so date plus date
  // ends as the empty text in `fromDays`.
  if (!Number.isNaN(leftDays)) return fromDays(leftDays + toNumber(right));
  const rightDays = toDays(right);
  if (!Number.isNaN(rightDays)) return fromDays(rightDays + toNumber(left));
  return finite(toNumber(left) + toNumber(right));
}

/**
 * The result's kind depends on the operands: date minus date is a number of days, date minus
 * number is a date, and number minus number is a number. A number minus a date gives the empty
 * text.
 */
function subtract(left: unknown, right: unknown): unknown {
  if (isEmpty(left) || isEmpty(right)) return '';
  const leftDays = toDays(left);
  if (Number.isNaN(leftDays)) return finite(toNumber(left) - toNumber(right));
  const rightDays = toDays(right);
  // "2024-03-01" minus "2024-02-28" is 2, as 2024 is a leap year. If either side carries a time of
  // day, the difference can be a fraction.
  return Number.isNaN(rightDays) ? fromDays(leftDays - toNumber(right)) : leftDays - rightDays;
}

/**
 * Wraps a plain calculation in the shared rules for missing operands and results that are no
 * finite number. Dates get no special treatment here: a date text is NaN as a number, so
 * multiplying one gives the empty text.
 */
const arithmetic = (calculate: (left: number, right: number) => number) => (left: unknown, right: unknown) =>
  isEmpty(left) || isEmpty(right) ? '' : finite(calculate(toNumber(left), toNumber(right)));
const multiply = arithmetic((left, right) => left * right);
/**
 * Division by zero gives Infinity or NaN, and `finite` turns both into the empty text.
 */
const divide = arithmetic((left, right) => left / right);
/**
 * The result takes the sign of the left side: -7 mod 3 is -1. -6 mod 3 is a negative zero, which
 * `finite` makes 0.
 */
const remainder = arithmetic((left, right) => left % right);

function isSelected(answer: unknown, choice: unknown): boolean {
  // A text answer is one choice and must match as a whole; it isn't split at spaces, so "a b"
  // doesn't contain "a".
  if (typeof answer === 'string') return answer !== '' && answer === choice;
  if (isEmpty(answer) || isEmpty(choice)) return false;
  // The choice is turned into text before the search, while the list's items are compared as they
  // are, without conversion.
  return Array.isArray(answer) ? answer.includes(toText(choice)) : toText(answer) === toText(choice);
}

/**
 * Also true for `null` in an expression, since the parser turns that word into a literal with the
 * empty text.
 */
const isEmptyLiteral = (node: ExpressionNode) => node.type === 'literal' && node.value === '';

/**
 * Both operands are built and the operator is chosen once, at build time. What is returned does no
 * more than evaluate the operands and combine them.
 */
function buildBinary(node: ExpressionNode & { type: 'binary' }): Evaluator {
  const left = build(node.left);
  const right = build(node.right);
  switch (node.operator) {
    case 'and':
      // The right side isn't evaluated when the left one is false, so an error that it would throw
      // stays hidden. Truth is JavaScript's: the empty text and 0 are false, but the text "0" is
      // true.
      return (answers, context) => Boolean(left(answers, context)) && Boolean(right(answers, context));
    case 'or':
      return (answers, context) => Boolean(left(answers, context)) || Boolean(right(answers, context));
    case '=':
    case '!=': {
      // Comparing with `wanted` lets one closure serve both operators. For a missing answer and !=
      // 'x', `equal` gives false, `wanted` is false, and false === false is true.
      const wanted = node.operator === '=';
      // Written against '' the comparison asks for the missing answer itself.
      if (isEmptyLiteral(node.right)) return (answers, context) => isEmpty(left(answers, context)) === wanted;
      // The empty literal may stand on either side, so '' = ${name} asks the same as ${name} = ''.
      if (isEmptyLiteral(node.left)) return (answers, context) => isEmpty(right(answers, context)) === wanted;
      return (answers, context) => equal(left(answers, context), right(answers, context)) === wanted;
    }
    case '<':
      return (answers, context) => order(left(answers, context), right(answers, context)) < 0;
    case '<=':
      // Not replaceable by the negation of ">": for a missing answer `order` gives NaN, and the
      // negation would turn the comparison true.
      return (answers, context) => order(left(answers, context), right(answers, context)) <= 0;
    case '>':
      return (answers, context) => order(left(answers, context), right(answers, context)) > 0;
    case '>=':
      return (answers, context) => order(left(answers, context), right(answers, context)) >= 0;
    case '+':
      return (answers, context) => add(left(answers, context), right(answers, context));
    case '-':
      return (answers, context) => subtract(left(answers, context), right(answers, context));
    case '*':
      return (answers, context) => multiply(left(answers, context), right(answers, context));
    case 'div':
      return (answers, context) => divide(left(answers, context), right(answers, context));
    case 'mod':
      return (answers, context) => remainder(left(answers, context), right(answers, context));
  }
}

interface LanguageFunction {
  /** How many arguments it takes; `create` gets just as many. */
  arity: number;
  /**
   * Called once for each call in a tree, when it is built, not at each evaluation. For an arity
   * below three the remaining parameters are undefined at run time despite their type, so an entry
   * must use no more than its arity.
   */
  create(first: Evaluator, second: Evaluator, third: Evaluator): Evaluator;
}

/**
 * The keys are the names as expressions write them. A new function needs just an entry here,
 * because `buildCall` checks name and argument count against this table.
 */
const FUNCTIONS: Readonly<Record<string, LanguageFunction>> = {
  selected: {
    arity: 2,
    // Reached when the question or the choice is itself computed, for example `selected(.,
    // 'yes')`; the plain form is handled in `buildCall`.
    create: (answer, choice) => (answers, context) => isSelected(answer(answers, context), choice(answers, context)),
  },
  'count-selected': {
    arity: 1,
    create: (answer) => (answers, context) => {
      const value = answer(answers, context);
      // A list counts its items, so an empty list gives 0. Any other value that isn't empty counts
      // as 1, even a text with spaces in it.
      return Array.isArray(value) ? value.length : isEmpty(value) ? 0 : 1;
    },
  },
  not: { arity: 1, create: (condition) => (answers, context) => !condition(answers, context) },
  if: {
    arity: 3,
    // Just the chosen branch is evaluated, so the other one may hold something that would fail.
    // The condition follows JavaScript's truth, as with "and" and "or".
    create: (condition, yes, no) => (answers, context) =>
      condition(answers, context) ? yes(answers, context) : no(answers, context),
  },
  'string-length': { arity: 1, create: (value) => (answers, context) => toText(value(answers, context)).length },
  today: { arity: 0, create: () => (_answers, context) => formatLocalDate(context?.now ?? Date.now()) },
  int: { arity: 1, create: (value) => (answers, context) => finite(Math.trunc(toNumber(value(answers, context)))) },
  date: {
    arity: 1,
    // Cuts a date with a time down to its day: "2024-05-01T10:00:00Z" gives "2024-05-01". A value
    // that is no date gives the empty text.
    create: (value) => (answers, context) => fromDays(toDays(value(answers, context))),
  },
  regex: {
    arity: 2,
    create: (value, pattern) => {
      // Remembers the last pattern for this one call in the tree, so a constant pattern is
      // compiled once. It starts as undefined, which differs from every text, so that even an
      // empty pattern is compiled on first use.
      let source: string | undefined;
      let compiled = /(?:)/;
      return (answers, context) => {
        const wanted = toText(pattern(answers, context));
        if (wanted !== source) {
          // Compile first, remember after: if the pattern is invalid, this throws and `source`
          // keeps its old value, so the next call throws again and doesn't test with the previous
          // expression.
          compiled = new RegExp(wanted);
          source = wanted;
        }
        // Finds a match anywhere in the text, so [0-9]+ accepts "a12b"; a pattern for the whole
        // answer needs ^ and $. Without the "g" flag the expression keeps no position between
        // calls and can be reused.
        return compiled.test(toText(value(answers, context)));
      };
    },
  },
};

function buildCall(node: ExpressionNode & { type: 'call' }): Evaluator {
  const [first, second] = node.arguments;
  // The questionnaire's most frequent question by far: is this choice the answer?
  if (node.name === 'selected' && first?.type === 'reference' && second?.type === 'literal' && second.value !== '') {
    // Name and choice are taken out while building, so each evaluation is one lookup and one
    // comparison. A number as choice becomes text: 1 matches the answer "1".
    const { name } = first;
    const choice = String(second.value);
    return (answers) => {
      const answer = answers[name];
      // Lists and missing answers still go through `isSelected`; a missing one gives false.
      return typeof answer === 'string' ? answer === choice : isSelected(answer, choice);
    };
  }
  // The own-property check keeps names such as "toString" or "constructor" from being found on the
  // object's prototype and taken for functions of the language.
  const known = Object.hasOwn(FUNCTIONS, node.name) ? FUNCTIONS[node.name] : undefined;
  // For an unknown name this compares undefined with a number, which is false, so unknown names
  // and wrong counts both fall through to the error below.
  if (known?.arity === node.arguments.length) {
    // The cast claims three evaluators, but the list is just as long as the arity; `create` has to
    // respect that.
    return known.create(...(node.arguments.map(build) as [Evaluator, Evaluator, Evaluator]));
  }
  const problem = known
    ? `Function "${node.name}" takes ${known.arity} arguments, not ${node.arguments.length}`
    : `Unsupported function "${node.name}"`;
  // The error waits until the call is evaluated, so a tree with an unsupported function still
  // builds. `if(1, 2, foo())` gives 2 without an error, because the branch with foo is not run.
  return () => {
    throw new Error(problem);
  };
}

/**
 * Works from the leaves up: the operands' evaluators exist before the closure that uses them, so
 * evaluating never inspects the operand nodes again.
 */
function build(node: ExpressionNode): Evaluator {
  switch (node.type) {
    case 'literal': {
      const { value } = node;
      return () => value;
    }
    case 'reference': {
      const { name } = node;
      // `??` replaces just null and undefined, so answers of 0 and false are kept as they are.
      return (answers) => answers[name] ?? '';
    }
    case 'current':
      return (_answers, context) => context?.currentValue ?? '';
    case 'unary': {
      const operand = build(node.operand);
      // Negation is 0 minus the operand and so follows the rules of `subtract`: a missing answer
      // stays the empty text, the text "5" becomes -5, and a date gives the empty text.
      return (answers, context) => subtract(0, operand(answers, context));
    }
    case 'binary':
      return buildBinary(node);
    case 'call':
      return buildCall(node);
    default:
      // Unlike an unknown function, an unknown kind of node fails at once, while building. The
      // cast is needed because the cases above leave no type for `node`.
      throw new Error(`Unsupported expression node "${String((node as { type?: unknown }).type)}"`);
  }
}

/**
 * Keyed by the node object, not by its text: parsing the same text twice gives two entries. Being
 * weak, the map doesn't keep a discarded tree alive. An entry would go stale if its tree changed,
 * which the frozen nodes of `parseExpression` rule out.
 */
const evaluators = new WeakMap<ExpressionNode, Evaluator>();

/** The function that computes a tree's value; the same one for the same tree. */
export function evaluatorOf(node: ExpressionNode): Evaluator {
  // Looks up the tree that was passed in; its inner nodes get no entries of their own. The result
  // is stored after `build` returns, so a tree that fails to build leaves nothing behind and fails
  // again next time.
  let evaluator = evaluators.get(node);
  if (!evaluator) {
    evaluator = build(node);
    evaluators.set(node, evaluator);
  }
  return evaluator;
}

/**
 * Repeated calls with the same node object skip the building. Errors for unsupported functions
 * come out of this call, so the caller has to be ready for a throw.
 */
export function evaluateExpression(node: ExpressionNode, answers: AnswerMap, context?: EvaluationContext): unknown {
  return evaluatorOf(node)(answers, context);
}
