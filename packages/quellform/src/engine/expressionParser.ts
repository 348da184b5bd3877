/**
 * The parser of the questionnaire's expression language: relevance, constraints and calculations
 * as form authors write them, for example `selected(${Id10019}, 'female') and ${ageInYears} >= 12`.
 */
import type { BinaryOperator, ExpressionNode } from './types';

type Token =
  | { kind: 'text'; value: string; at: number }
  | { kind: 'number'; value: number; at: number }
  | { kind: 'reference'; value: string; at: number }
  | { kind: 'name'; value: string; at: number }
  | { kind: 'symbol'; value: string; at: number }
  | { kind: 'end'; value: ''; at: number };

// One alternative for each kind of token; "." counts as the start of a number only before a digit.
const TOKEN =
  /\s*(?:'([^']*)'|"([^"]*)"|\$\{\s*([^{}]*?)\s*\}|(\d+(?:\.\d*)?|\.\d+)|([A-Za-z_][\w:-]*)|(!=|<=|>=|[=<>+\-*(),.]))/y;
const REST = /\s*$/y;

function fail(source: string, at: number, problem: string): never {
  throw new Error(`${problem} at position ${at + 1} of expression "${source}"`);
}

function tokenize(source: string): Token[] {
  const tokens: Token[] = [];
  let at = 0;
  for (;;) {
    TOKEN.lastIndex = at;
    const match = TOKEN.exec(source);
    if (!match) break;
    const [, single, double, reference, number, name, symbol] = match;
    if (single !== undefined) tokens.push({ kind: 'text', value: single, at });
    else if (double !== undefined) tokens.push({ kind: 'text', value: double, at });
    else if (reference !== undefined) {
      if (!reference) fail(source, at, 'Reference without a name');
      tokens.push({ kind: 'reference', value: reference, at });
    } else if (number !== undefined) tokens.push({ kind: 'number', value: Number(number), at });
    else if (name !== undefined) tokens.push({ kind: 'name', value: name, at });
    else tokens.push({ kind: 'symbol', value: symbol ?? '', at });
    at = TOKEN.lastIndex;
  }
  REST.lastIndex = at;
  if (!REST.test(source)) fail(source, at, 'Unexpected text');
  tokens.push({ kind: 'end', value: '', at: source.length });
  return tokens;
}

/** Binary operators from the loosest to the tightest; operators of one level group from the left. */
const LEVELS: readonly (readonly BinaryOperator[])[] = [
  ['or'],
  ['and'],
  ['=', '!='],
  ['<', '<=', '>', '>='],
  ['+', '-'],
  ['*', 'div', 'mod'],
];
const LEVEL_OF = new Map<string, number>(LEVELS.flatMap((operators, level) => operators.map((o) => [o, level])));

/** Returns the tree of an expression, read-only, or throws when the text is no expression. */
export function parseExpression(source: string): ExpressionNode {
  const tokens = tokenize(source);
  let position = 0;

  const peek = () => tokens[position] as Token;
  const isSymbol = (value: string) => peek().kind === 'symbol' && peek().value === value;
  const expectSymbol = (value: string) => {
    if (!isSymbol(value)) fail(source, peek().at, `Expected "${value}"`);
    position++;
  };

  function binary(lowest: number): ExpressionNode {
    let left = unary();
    for (;;) {
      const token = peek();
      const level = token.kind === 'symbol' || token.kind === 'name' ? LEVEL_OF.get(token.value) : undefined;
      if (level === undefined || level < lowest) return left;
      position++;
      const right = binary(level + 1);
      left = Object.freeze({ type: 'binary', operator: token.value as BinaryOperator, left, right });
    }
  }

  function unary(): ExpressionNode {
    if (!isSymbol('-')) return primary();
    position++;
    return Object.freeze({ type: 'unary', operator: '-', operand: unary() });
  }

  function primary(): ExpressionNode {
    const token = peek();
    position++;
    if (token.kind === 'text' || token.kind === 'number') return Object.freeze({ type: 'literal', value: token.value });
    if (token.kind === 'reference') return Object.freeze({ type: 'reference', name: token.value });
    // Published questionnaires write `null` where a calculation has nothing to give.
    if (token.kind === 'name' && token.value === 'null') return Object.freeze({ type: 'literal', value: '' });
    if (token.kind === 'name') return call(token.value);
    if (token.value === '.') return Object.freeze({ type: 'current' });
    if (token.value === '(') {
      const inner = binary(0);
      expectSymbol(')');
      return inner;
    }
    return fail(source, token.at, token.kind === 'end' ? 'Unexpected end' : `Unexpected "${token.value}"`);
  }

  function call(name: string): ExpressionNode {
    expectSymbol('(');
    const values: ExpressionNode[] = [];
    if (!isSymbol(')')) {
      values.push(binary(0));
      while (isSymbol(',')) {
        position++;
        values.push(binary(0));
      }
    }
    expectSymbol(')');
    return Object.freeze({ type: 'call', name, arguments: Object.freeze(values) as ExpressionNode[] });
  }

  const tree = binary(0);
  if (peek().kind !== 'end') fail(source, peek().at, `Unexpected "${peek().value}"`);
  return tree;
}

function visit(node: ExpressionNode, see: (node: ExpressionNode) => void): void {
  see(node);
  if (node.type === 'unary') visit(node.operand, see);
  else if (node.type === 'binary') {
    visit(node.left, see);
    visit(node.right, see);
  } else if (node.type === 'call') for (const argument of node.arguments) visit(argument, see);
}

/** The names of the questions that an expression refers to, in order of appearance. */
export function referencedNames(node: ExpressionNode): string[] {
  const names: string[] = [];
  visit(node, (part) => {
    if (part.type === 'reference') names.push(part.name);
  });
  return names;
}

/** Whether the value can change though no answer does. */
export function dependsOnClock(node: ExpressionNode): boolean {
  let found = false;
  visit(node, (part) => {
    if (part.type === 'call' && part.name === 'today') found = true;
  });
  return found;
}
