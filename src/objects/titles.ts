import { checkNull, debugLog, escapeHtml, messageOf } from '../base/index.ts';
import type { RowValues } from '../contract/index.ts';

/** Gives the options of a column, code to text, where it has any. */
export type OptionsOf = (column: string) => ReadonlyMap<string, string> | null | undefined;

/** Title of the rows of a form that has no template. Columns that the form lacks are left out. */
const defaultTemplate = '<chg_date> - <chg_user> - <chg_term> - <sales_pers> - <sp_name>';

type PageFunction = (...texts: string[]) => unknown;

/** Finds a function that a page script has defined. Functions of the browser cannot be called from a template. */
function findPageFunction(name: string): PageFunction {
  const found: unknown = Object.hasOwn(window, name) ? window[name as keyof Window] : undefined;
  if (typeof found !== 'function' || /\[native code\]\s*}$/.test(Function.prototype.toString.call(found)))
    throw new Error(`no page function ${name}`);
  return found as PageFunction;
}

type ValueOf = (column: string) => string;
type Fill = (valueOf: ValueOf) => string;

/** Fills `{column}` in a text. Gives the empty text when none of its columns has a value, so that labels vanish too. */
function compileText(template: string): Fill {
  const parts = template.split(/\{([^{}]*)\}/);
  if (parts.length === 1) return () => template;
  return (valueOf) => {
    let hasValue = false;
    const filled = parts.map((part, index) => {
      const value = index % 2 ? valueOf(part.trim()) : part;
      if (index % 2 && value) hasValue = true;
      return value;
    });
    if (!hasValue) return '';
    // A slash beside a missing column joins nothing.
    return filled.every((part, index) => !(index % 2) || part)
      ? filled.join('')
      : filled.join('').replace(/^\/|\/$/g, '');
  };
}

/** Runs `javascript:name({column}, 'text')`. A call that fails is logged and gives the empty text. */
function compileCall(call: string): Fill {
  const [, name = '', list = ''] = /^javascript:([^(]*)\(([^]*)\)$/.exec(call)!;
  const texts = list.trim() ? list.split(',') : [];
  const fills = texts.map((text) => compileText(text.trim().replace(/^(["'])(.*)\1$/, '$2')));
  return (valueOf) => {
    try {
      return checkNull(findPageFunction(name.trim())(...fills.map((fill) => fill(valueOf))));
    } catch (error) {
      debugLog(`Exception in feedFunStr[${messageOf(error)}]`);
      return '';
    }
  };
}

interface Piece {
  kind: 'value' | 'call' | 'separator' | 'tag' | 'lineEnd';
  text: string;
  fill: Fill;
}

const call = 'javascript:[^)]*\\)';
/**
 * Punctuation before a blank or a column separates two values; inside a word it is part of the word. A slash without a
 * blank joins the columns of a key.
 */
const separator = '(?:\\s*[-–—·•;,/|]+\\s+|\\s*[-–—·•;,|]+(?=\\{)|\\s+/+(?=\\{))';
const partsOf = { text: new RegExp(`(${call}|${separator})`), markup: new RegExp(`(${call}|<[^<>]*>|${separator})`) };
const lineEnd = /^<\/?(?:br|p|div|hr|li|tr|td|h\d|html)\b/i;

function readPiece(text: string, index: number): Piece {
  if (index % 2 === 0) return { kind: 'value', text, fill: compileText(text) };
  if (text.startsWith('javascript:')) return { kind: 'call', text, fill: compileCall(text) };
  const kind = !text.startsWith('<') ? 'separator' : lineEnd.test(text) ? 'lineEnd' : 'tag';
  return { kind, text, fill: compileText(text) };
}

export interface Title {
  /** The first value of a plain title, which lists show in bold. */
  name: string;
  /** The rest of a plain title, or the whole of one in markup. */
  text: string;
}

/**
 * Template for the titles of a form's rows: `<column> - <column>`, or `{column}` in plain text or markup, with calls of
 * page functions. The text before the last "@img" names the row's picture.
 */
export class TitleTemplate {
  /** The title is HTML and must pass the sanitiser before it is shown. */
  readonly isMarkup: boolean;
  /** Columns that the title shows. */
  readonly columns: string[];
  private readonly pieces: Piece[];

  constructor(
    rowTemplate: string,
    private readonly optionsOf: OptionsOf,
  ) {
    const titlePart = checkNull(rowTemplate).split('@img').at(-1)! || defaultTemplate;
    const template = titlePart.includes('{') ? titlePart : titlePart.replace(/<([^<>]*)>/g, '{$1}');
    this.isMarkup = template.includes('<html>');
    this.columns = [...template.matchAll(/\{([^{}]*)\}/g)].map(([, column]) => column!.trim());
    const parts = template.split(partsOf[this.isMarkup ? 'markup' : 'text']);
    this.pieces = parts.map(readPiece).filter(({ text }) => text);
  }

  /** Writes a row's title, without missing values and their separators. Null when none of the columns has a value. */
  write(values: RowValues): Title | null {
    const { isMarkup, optionsOf } = this;
    let hasValue = false;
    const valueOf = (column: string) => {
      const value = checkNull(values[column]);
      if (value) hasValue = true;
      return optionsOf(column)?.get(value) ?? value;
    };
    const shownValueOf = isMarkup ? (column: string) => escapeHtml(valueOf(column)) : valueOf;
    let [name, text, separator] = ['', '', ''];
    let isLineBegun = false;
    for (const { kind, fill } of this.pieces) {
      const pieceText = fill(kind === 'call' ? valueOf : shownValueOf);
      if (kind === 'separator') separator = pieceText;
      else if (kind === 'lineEnd') [text, separator, isLineBegun] = [text + pieceText, '', false];
      else if (kind === 'tag') text += pieceText;
      else if (pieceText && !isMarkup && !name) name = pieceText;
      else if (pieceText) {
        text += isLineBegun ? separator + pieceText : pieceText;
        separator = '';
        isLineBegun ||= pieceText.trim() !== '';
      }
    }
    return hasValue ? { name, text } : null;
  }
}
