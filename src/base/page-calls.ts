import { writeLog } from './log.ts';
import { messageOf } from './texts.ts';

/**
 * An argument that markup passes to a function of its page: a plain value, the element itself, its value or whether it
 * is ticked, or the event.
 */
export type CallArgument = string | number | boolean | null | HTMLElement | Event | undefined;
export type PageFunction = (...values: never[]) => unknown;

/** Matches the statements between semicolons. A semicolon inside quotes does not separate. */
const statements = /(?:'(?:[^'\\]|\\.)*'|"(?:[^"\\]|\\.)*"|[^;])+/g;
const call = /^\s*(return\s+)?(\w+)\s*\(([^]*)\)\s*$/;
const refusal = /^\s*return\s+false\s*$/;
/** Matches one argument with the comma behind it: a quoted text, a number, or a keyword. */
const argument =
  /\s*(?:'((?:[^'\\]|\\.)*)'|"((?:[^"\\]|\\.)*)"|(-?\d+(?:\.\d+)?)|(this\.value|this\.checked|this|event|true|false|null))\s*(?:,|$)/y;

function readArguments(text: string, element: HTMLElement, event?: Event): CallArgument[] {
  const keywords: Record<string, () => CallArgument> = {
    this: () => element,
    'this.value': () => (element as HTMLInputElement).value,
    'this.checked': () => (element as HTMLInputElement).checked,
    event: () => event,
    true: () => true,
    false: () => false,
    null: () => null,
  };
  const values: CallArgument[] = [];
  argument.lastIndex = 0;
  while (argument.lastIndex < text.length) {
    const found = argument.exec(text);
    if (!found) throw new Error(`arguments cannot be read: ${text}`);
    const [, single, double, number, keyword] = found;
    if (keyword) values.push(keywords[keyword]!());
    else if (number !== undefined) values.push(Number(number));
    else values.push((single ?? double ?? '').replace(/\\(.)/g, '$1'));
  }
  return values;
}

const logFailure = (name: string) => (error: unknown) => writeLog(`${name} has failed: ${messageOf(error)}`);

/**
 * Runs the function calls in an event attribute of the suite's markup, such as `setSlidePos('7','0','10',this)`. Only
 * the functions of the table can be called; nothing is read as code. A call that fails goes to the log, and the others
 * run. `hasRun` tells whether there was a function to call, and `isPrevented` whether the browser must not do what it
 * usually does after the event: the attribute has returned false.
 */
export function runCalls(
  text: string,
  element: HTMLElement,
  functions: Record<string, PageFunction>,
  event?: Event,
): { hasRun: boolean; isPrevented: boolean } {
  let hasRun = false;
  for (const statement of (text.match(statements) ?? []).filter((part) => part.trim())) {
    if (refusal.test(statement)) return { hasRun, isPrevented: true };
    const [, returns, name = '', list = ''] = call.exec(statement) ?? [];
    const run = Object.hasOwn(functions, name) ? functions[name] : undefined;
    if (!run) {
      writeLog(`function ${name || statement} is undefined!!!`);
      continue;
    }
    hasRun = true;
    try {
      const result = run(...(readArguments(list, element, event) as never[]));
      if (result instanceof Promise) result.catch(logFailure(name));
      if (returns) return { hasRun, isPrevented: result === false };
    } catch (error) {
      logFailure(name)(error);
    }
  }
  return { hasRun, isPrevented: false };
}
