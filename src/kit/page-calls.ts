import { writeLog } from '../base/index.ts';

/**
 * An argument that markup passes to a function of its page: a text, a number, the element itself, its value or the
 * event.
 */
export type CallArgument = string | number | HTMLElement | Event | undefined;
export type PageFunction = (...values: never[]) => unknown;

/** Matches the statements between semicolons. A semicolon inside quotes does not separate. */
const statements = /(?:'(?:[^'\\]|\\.)*'|"(?:[^"\\]|\\.)*"|[^;])+/g;
const call = /^\s*(?:return\s+)?(\w+)\s*\(([^]*)\)\s*$/;
/** Matches one argument with the comma behind it: a quoted text, a number, or a keyword. */
const argument = /\s*(?:'((?:[^'\\]|\\.)*)'|"((?:[^"\\]|\\.)*)"|(-?\d+(?:\.\d+)?)|(this\.value|this|event))\s*(?:,|$)/y;

function readArguments(text: string, element: HTMLElement, event?: Event): CallArgument[] {
  const values: CallArgument[] = [];
  argument.lastIndex = 0;
  while (argument.lastIndex < text.length) {
    const found = argument.exec(text);
    if (!found) throw new Error(`arguments cannot be read: ${text}`);
    const [, single, double, number, keyword] = found;
    if (keyword === 'this') values.push(element);
    else if (keyword === 'event') values.push(event);
    else if (keyword) values.push((element as HTMLInputElement).value);
    else if (number !== undefined) values.push(Number(number));
    else values.push((single ?? double ?? '').replace(/\\(.)/g, '$1'));
  }
  return values;
}

/**
 * Runs the function calls in an event attribute of the suite's markup, such as `setSlidePos('7','0','10',this)`. Only
 * the functions of the table can be called; nothing is read as code.
 */
export function runCalls(
  text: string,
  element: HTMLElement,
  functions: Record<string, PageFunction>,
  event?: Event,
): void {
  for (const statement of (text.match(statements) ?? []).filter((part) => part.trim())) {
    const [, name = '', list = ''] = call.exec(statement) ?? [];
    const run = Object.hasOwn(functions, name) ? functions[name] : undefined;
    if (run) run(...(readArguments(list, element, event) as never[]));
    else writeLog(`function ${name || statement} is undefined!!!`);
  }
}
