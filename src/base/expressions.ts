/*
 * Parses a text into a tree of nodes and turns that tree into nested closures, which then run
 * against a scope. Conditions, values and assignments enter at different functions but share
 * `compileNode` for everything below them. Syntax outside the supported set throws while
 * compiling; an unknown function name or a target that is no object throws only when the closure
 * runs. Names and columns are read through `member`, operators and built-in functions through
 * `pick`, and both look at own members only.
 */
import assignment from '@jsep-plugin/assignment';
import jsep from 'jsep';

// The suite's metadata holds short expressions, such as `row.QTY > 5`. They are parsed here and never run as code.

/**
 * Names that an expression may use, with their values. Only own members count, so nothing of the engine can be reached;
 * a function among them can be called.
 */
export type Scope = Record<string, unknown>;

type Evaluate<Value = unknown> = (scope: Scope) => Value;

/**
 * Compound assignments look up their operator here. Values arrive unconverted, whatever the types
 * say: "5" + 1 is "51", but "5" * 2 is 10.
 */
const calculations: Record<string, (left: never, right: never) => unknown> = {
  '+': (left: number, right: number) => left + right,
  '-': (left, right) => left - right,
  '*': (left, right) => left * right,
  '/': (left, right) => left / right,
  '%': (left, right) => left % right,
};
/**
 * Two texts compare by their characters, so "10" < "9" holds, while "10" < 9 does not.
 */
const operations: typeof calculations = {
  ...calculations,
  // Rows hold texts and expressions hold numbers: "5" equals 5 here, as the server's expressions expect.
  // oxlint-disable-next-line eqeqeq
  '==': (left, right) => left == right,
  // oxlint-disable-next-line eqeqeq
  '!=': (left, right) => left != right,
  '===': (left, right) => left === right,
  '!==': (left, right) => left !== right,
  '<': (left, right) => left < right,
  '<=': (left, right) => left <= right,
  '>': (left, right) => left > right,
  '>=': (left, right) => left >= right,
};

/** `Number(row.QTY)` */
const functions = { Number, String };
/** `Math.round(row.QTY / 2)` */
const { abs, ceil, floor, max, min, round } = Math;
const mathFunctions = { abs, ceil, floor, max, min, round };
/** `row.NAME.toUpperCase()`: each takes the value before the dot first. */
const methods = {
  // Elements of a list are compared whole and as texts, so [1, 2] has "2" at 1. Other values are
  // searched as one text.
  indexOf: (value: unknown, part: unknown) =>
    Array.isArray(value) ? value.map(String).indexOf(textOf(part)) : textOf(value).indexOf(textOf(part)),
  // The list ["S10"] does not include "S1", but the text "S10" does.
  includes: (value: unknown, part: unknown) => methods.indexOf(value, part) >= 0,
  startsWith: (value: unknown, part: unknown) => textOf(value).startsWith(textOf(part)),
  endsWith: (value: unknown, part: unknown) => textOf(value).endsWith(textOf(part)),
  toLowerCase: (value: unknown) => textOf(value).toLowerCase(),
  toUpperCase: (value: unknown) => textOf(value).toUpperCase(),
  trim: (value: unknown) => textOf(value).trim(),
  toFixed: (value: unknown, digits: unknown) => Number(value).toFixed(Number(digits ?? 0)),
};

/**
 * Null and undefined become an empty text, so a method on a column without a value does not fail.
 */
const textOf = (value: unknown): string => String(value ?? '');

/**
 * Gives undefined for a missing member and for null, so `row.A.B` does not throw when A is
 * missing. The length of a text needs its own line, because a text is no object.
 */
function member(object: unknown, name: unknown): unknown {
  if (typeof object === 'string' && name === 'length') return object.length;
  return object !== null && typeof object === 'object' && Object.hasOwn(object, String(name))
    ? (object as Scope)[String(name)]
    : undefined;
}

/**
 * Without the check for own members, a name such as `toString` would find what each object
 * inherits.
 */
const pick = <Table extends object>(table: Table, name: unknown): Table[keyof Table] | undefined =>
  Object.hasOwn(table, String(name)) ? table[String(name) as keyof Table] : undefined;

/**
 * Returns `never`, so it can stand behind `??` or `return` where a value is expected.
 */
const refuse = (part: string): never => {
  throw new Error(`An expression cannot hold ${part}`);
};

const nameIn = (node: jsep.Expression | undefined): string | undefined =>
  node?.type === 'Identifier' ? (node as jsep.Identifier).name : undefined;

/** Compiles the name of a member: the word behind the dot, or the value between brackets. */
function compileName({ computed, property }: jsep.MemberExpression): Evaluate {
  // In `row[KEY]` the name is computed for each scope. In `row.KEY` the word itself is the name
  // and must not be looked up.
  if (computed) return compileNode(property);
  const { name } = property as jsep.Identifier;
  return () => name;
}

/**
 * Tries a plain name first, then a function of Math, then a method of a value. Other callees, such
 * as the result of another call, have no usable name and are refused.
 */
function compileCall({ callee, arguments: nodes }: jsep.CallExpression): Evaluate {
  const values = nodes.map(compileNode);
  const valuesIn = (scope: Scope) => values.map((value) => value(scope));
  const name = nameIn(callee);
  if (name)
    return (scope) => {
      // The scope is known only now, so the lookup waits until the call runs. A member of the
      // scope goes before `Number` and `String`.
      const run = member(scope, name) ?? pick(functions, name);
      return typeof run === 'function' ? (run as (...all: unknown[]) => unknown)(...valuesIn(scope)) : refuse(name);
    };
  const { object, property, computed } = callee as jsep.MemberExpression;
  const method = computed ? undefined : nameIn(property);
  const calculate = nameIn(object) === 'Math' ? pick(mathFunctions, method) : undefined;
  if (calculate) return (scope) => (calculate as (...all: number[]) => number)(...valuesIn(scope).map(Number));
  const run = pick(methods, method) as ((...all: unknown[]) => unknown) | undefined;
  if (!run) return refuse(`a call of ${method ?? 'this'}`);
  const value = compileNode(object);
  return (scope) => run(value(scope), ...valuesIn(scope));
}

function compileNode(node: jsep.Expression): Evaluate {
  switch (node.type) {
    case 'Literal': {
      const { value } = node as jsep.Literal;
      return () => value;
    }
    case 'Identifier': {
      const { name } = node as jsep.Identifier;
      return (scope) => member(scope, name);
    }
    case 'ArrayExpression': {
      const values = (node as jsep.ArrayExpression).elements.map((element) => compileNode(element!));
      return (scope) => values.map((value) => value(scope));
    }
    case 'MemberExpression': {
      const object = compileNode((node as jsep.MemberExpression).object);
      const name = compileName(node as jsep.MemberExpression);
      return (scope) => member(object(scope), name(scope));
    }
    case 'UnaryExpression': {
      const { operator, argument } = node as jsep.UnaryExpression;
      // Negation goes through the condition rules, so that `!SITES.indexOf('S1')` means "does not
      // contain".
      if (operator === '!') return compileConditionNode(node);
      const value = compileNode(argument);
      if (operator === '-') return (scope) => -Number(value(scope));
      if (operator === '+') return (scope) => Number(value(scope));
      return refuse(operator);
    }
    case 'BinaryExpression': {
      const { operator, left, right } = node as jsep.BinaryExpression;
      const [first, second] = [compileNode(left), compileNode(right)];
      // `&&` and `||` give the value of one side, not true or false: `row.NAME || 'none'` is
      // "none" when NAME is null. The left side decides by the condition rules, so a match at 0
      // counts as true here too.
      const holds = compileConditionNode(left);
      if (operator === '&&') return (scope) => (holds(scope) ? second : first)(scope);
      if (operator === '||') return (scope) => (holds(scope) ? first : second)(scope);
      const apply = pick(operations, operator) ?? refuse(operator);
      return (scope) => apply(first(scope) as never, second(scope) as never);
    }
    case 'ConditionalExpression': {
      const { test, consequent, alternate } = node as jsep.ConditionalExpression;
      const holds = compileConditionNode(test);
      const [first, second] = [compileNode(consequent), compileNode(alternate)];
      return (scope) => (holds(scope) ? first : second)(scope);
    }
    case 'CallExpression':
      return compileCall(node as jsep.CallExpression);
  }
  // Assignments end here as well, so `row.QTY = 5` is refused as a condition or a value.
  return refuse(node.type);
}

/**
 * Compiles a condition. A call of `indexOf` alone, `SITES.indexOf('S1')`, means "contains": its result 0, for a match
 * at the beginning, counts as true.
 */
function compileConditionNode(node: jsep.Expression): Evaluate<boolean> {
  const { operator, left, right, argument } = node as jsep.BinaryExpression & jsep.UnaryExpression;
  if (node.type === 'UnaryExpression' && operator === '!') {
    const holds = compileConditionNode(argument);
    return (scope) => !holds(scope);
  }
  // Both sides are compiled as conditions again, so "contains" also works for each `indexOf`
  // within them.
  if (node.type === 'BinaryExpression' && (operator === '&&' || operator === '||')) {
    const [first, second] = [compileConditionNode(left), compileConditionNode(right)];
    return operator === '&&' ? (scope) => first(scope) && second(scope) : (scope) => first(scope) || second(scope);
  }
  const value = compileNode(node);
  const callee = (node as jsep.CallExpression).callee as jsep.MemberExpression | undefined;
  // Holds only if the call is the whole condition. In `SITES.indexOf('S1') > 0` the node is a
  // comparison, which sees the plain number.
  const isIndexOf = node.type === 'CallExpression' && nameIn(callee?.property) === 'indexOf';
  return isIndexOf ? (scope) => Number(value(scope)) >= 0 : (scope) => Boolean(value(scope));
}

/**
 * Compiles an assignment, or any value on its right side. Calling itself for that side allows
 * chains: `row.A = row.B = 5` sets B first and passes 5 on to A.
 */
function compileStep(node: jsep.Expression): Evaluate {
  if (node.type !== 'AssignmentExpression') return compileNode(node);
  const { left, right, operator } = node as jsep.BinaryExpression;
  if (left.type !== 'MemberExpression') return refuse('an assignment to anything but a column');
  const object = compileNode((left as jsep.MemberExpression).object);
  const name = compileName(left as jsep.MemberExpression);
  const value = compileStep(right);
  // Cuts off the "=", so "+=" finds "+". With a QTY of 5, `row.QTY += 2` stores 7; with the text
  // "5" it stores "52".
  const calculate = operator === '=' ? undefined : (pick(calculations, operator.slice(0, -1)) ?? refuse(operator));
  return (scope) => {
    const [row, column] = [object(scope), String(name(scope))];
    // Assigning to `__proto__` would replace the prototype of the row instead of adding a column.
    if (row === null || typeof row !== 'object' || column === '__proto__') return refuse(`the column ${column}`);
    const result = calculate ? calculate(member(row, column) as never, value(scope) as never) : value(scope);
    return ((row as Scope)[column] = result);
  };
}

function parse(text: string): jsep.Expression {
  // Has to come before parsing, since jsep reads "=" only with this plugin. Registering it again
  // changes nothing.
  jsep.plugins.register(assignment);
  return jsep(text);
}

/** Compiles a condition, which can then be evaluated for any number of rows. */
export const compileCondition = (expression: string): Evaluate<boolean> => compileConditionNode(parse(expression));

/** Compiles an expression that gives a value: `row.QTY * row.RATE`. "+" joins texts, as in scripts. */
export const compileValue = (expression: string): Evaluate => compileNode(parse(expression));

/** Compiles assignments to columns of a row: `row.COLOUR = row.QTY > 5 ? 'red' : 'green'`. A ";" separates them. */
export function compileAssignment(statements: string): (scope: Scope) => void {
  const parsed = parse(statements);
  // Several statements parse to a Compound, a single one to itself. All are compiled before the
  // first runs, so unsupported syntax in the last one leaves the row unchanged.
  const steps = (parsed.type === 'Compound' ? (parsed as jsep.Compound).body : [parsed]).map((step) =>
    step.type === 'AssignmentExpression' ? compileStep(step) : refuse('this without "="'),
  );
  // Steps run in their order, and a later one sees the columns that earlier ones have set. If one
  // throws, the changes before it stay.
  return (scope) => steps.forEach((run) => run(scope));
}

/** Returns the "DETAILS" rows of a JSON text that pass the filter, as a JSON list. The filter sees a row as `value`. */
export function filterRows(json: string, expression: string): string {
  // Only this list is kept, in its order; other members of the JSON object are dropped. Without a
  // "DETAILS" list the call throws.
  const { DETAILS } = JSON.parse(json) as { DETAILS: object[] };
  const holds = compileCondition(expression);
  return JSON.stringify(DETAILS.filter((value) => holds({ value })));
}
