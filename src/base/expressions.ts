import jsep from 'jsep';

/** What an expression may read. Only own members count, so nothing of the engine can be reached. */
export type Scope = Record<string, unknown>;

const binary: Record<string, (left: never, right: never) => unknown> = {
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

function member(object: unknown, name: unknown): unknown {
  return object !== null && typeof object === 'object' && Object.hasOwn(object, String(name))
    ? (object as Scope)[String(name)]
    : undefined;
}

/** `SITES.indexOf('S1')` alone means "contains". Its result 0, for a match at the beginning, counts as true. */
const holds = (node: jsep.Expression, scope: Scope): boolean =>
  node.type === 'CallExpression' ? (walk(node, scope) as number) >= 0 : Boolean(walk(node, scope));

function walk(node: jsep.Expression, scope: Scope): unknown {
  switch (node.type) {
    case 'Literal':
      return (node as jsep.Literal).value;
    case 'Identifier':
      return member(scope, (node as jsep.Identifier).name);
    case 'MemberExpression': {
      const { object, property, computed } = node as jsep.MemberExpression;
      return member(walk(object, scope), computed ? walk(property, scope) : (property as jsep.Identifier).name);
    }
    case 'UnaryExpression': {
      const { operator, argument } = node as jsep.UnaryExpression;
      if (operator === '!') return !holds(argument, scope);
      if (operator === '-') return -Number(walk(argument, scope));
      break;
    }
    case 'BinaryExpression': {
      const { operator, left, right } = node as jsep.BinaryExpression;
      if (operator === '&&') return holds(left, scope) && holds(right, scope);
      if (operator === '||') return holds(left, scope) || holds(right, scope);
      const apply = binary[operator];
      if (apply) return apply(walk(left, scope) as never, walk(right, scope) as never);
      break;
    }
    case 'CallExpression': {
      // The one call that lookups' filters make: `SITES.indexOf('S1')`, or the same with `> -1` behind it.
      const { callee, arguments: given } = node as jsep.CallExpression;
      const { object, property, computed } = callee as jsep.MemberExpression;
      if (computed || (property as jsep.Identifier | undefined)?.name !== 'indexOf' || !given[0]) break;
      return String(walk(object, scope) ?? '').indexOf(String(walk(given[0], scope) ?? ''));
    }
  }
  throw new Error(`An expression cannot hold ${node.type}`);
}

/** Parses once, so that a list of rows is walked without parsing again. */
export function compileExpression(expression: string): (scope: Scope) => boolean {
  const parsed = jsep(expression);
  return (scope) => holds(parsed, scope);
}

/** The "DETAILS" rows of a JSON text that pass the filter, as a JSON list. */
export function filterRows(json: string, expression: string): string {
  const { DETAILS } = JSON.parse(json) as { DETAILS: object[] };
  const holds = compileExpression(expression);
  return JSON.stringify(DETAILS.filter((value) => holds({ value })));
}
