import { readAnsweredTransaction, type TransactionAnswer, type TransactionRow } from './rows.ts';

/** Answers shorter than this are read whole, as comparing them would take as long. */
const longAnswer = 20_000;

const copyOf = (row: TransactionRow): TransactionRow => ({
  ...row,
  values: { ...row.values },
  ...(row.state && { state: { ...row.state } }),
});

/** Returns the places of the rows in a text. A value that only looks like a row does not count. */
function findRows(text: string): [start: number, end: number][] {
  const found: [number, number][] = [];
  const opening = /<!\[CDATA\[|<(Detail-?\d+)[\s>]/g;
  for (let match = opening.exec(text); match; match = opening.exec(text)) {
    const [, name] = match;
    const closing = new RegExp(name ? `<!\\[CDATA\\[|</${name}>` : ']]>', 'g');
    closing.lastIndex = opening.lastIndex;
    let end = closing.exec(text);
    while (end?.[0] === '<![CDATA[') {
      closing.lastIndex = text.indexOf(']]>', closing.lastIndex) + 3;
      end = closing.lastIndex > 2 ? closing.exec(text) : null;
    }
    if (!end) return [];
    if (name) found.push([match.index, closing.lastIndex]);
    opening.lastIndex = closing.lastIndex;
  }
  return found;
}

/**
 * Reads the answers to the steps of one transaction. The server repeats whole forms, of which each step has changed
 * little: rows that came before in the same words are not read again.
 */
export class TransactionReader {
  private rowsByText = new Map<string, TransactionRow>();

  read(text: string): TransactionAnswer {
    if (text.length < longAnswer) return readAnsweredTransaction(text);
    const places = findRows(text);
    const parts = places.map(([start, end]) => text.slice(start, end));
    const rest = places.map(([start, end], index) => {
      const before = text.slice(places[index - 1]?.[1] ?? 0, start);
      return this.rowsByText.has(parts[index]!) ? before : before + text.slice(start, end);
    });
    const answer = readAnsweredTransaction(rest.join('') + text.slice(places.at(-1)?.[1] ?? 0));
    const fresh = answer.rows[Symbol.iterator]();
    const rows = parts.map((part) => this.rowsByText.get(part) ?? (fresh.next().value as TransactionRow | undefined));
    // The rows are nested, or the text has another form, so that all of it is read.
    if (!fresh.next().done || rows.includes(undefined)) return readAnsweredTransaction(text);
    this.rowsByText = new Map(parts.map((part, index) => [part, rows[index]!]));
    return { ...answer, rows: rows.map((row) => copyOf(row!)) };
  }
}
