import type { DashboardRow } from '../../../../contract/index.ts';

/** Rows of a file whose first line names the columns. Values in quotes may hold separators and line ends. */
export function parseCsv(text: string): DashboardRow[] {
  const plain = text.replace(/^\uFEFF/, '');
  const [firstLine = ''] = plain.split('\n', 1);
  const separator = firstLine.includes(';') && !firstLine.includes(',') ? ';' : ',';
  // Matches a quoted or plain value with the separator or line end behind it.
  const value = new RegExp(
    `(?:"((?:[^"]|"")*)"|([^"${separator}\\r\\n][^${separator}\\r\\n]*)?)(${separator}|\\r?\\n|$)`,
    'y',
  );
  const lines: string[][] = [[]];
  while (value.lastIndex < plain.length) {
    const match = value.exec(plain);
    if (!match) throw new Error('The file of this report cannot be read.');
    const [, quoted, bare = '', end] = match;
    lines.at(-1)!.push(quoted?.replaceAll('""', '"') ?? bare.trim());
    if (end !== separator) lines.push([]);
  }
  const [names = [], ...rows] = lines.filter((line) => line.some(Boolean));
  return rows.map((line) => Object.fromEntries(names.map((name, index) => [name, line[index] ?? ''])));
}
