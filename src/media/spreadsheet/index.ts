/** A table that becomes one sheet of a spreadsheet. */
export interface SpreadsheetTable {
  name: string;
  columns: string[];
  rows: (string | number | boolean | null)[][];
}

/** Returns sheet names that spreadsheet programs accept: short, without special characters, and each once. */
function sheetNames(sheets: readonly SpreadsheetTable[]): string[] {
  const used = new Set<string>();
  return sheets.map(({ name }, index) => {
    const plain = name.replace(/[[\]:*?/\\']/g, ' ').trim() || 'Sheet';
    const short = plain.slice(0, 31);
    const unique = used.has(short.toLowerCase()) ? `${plain.slice(0, 26)} (${index + 1})` : short;
    used.add(unique.toLowerCase());
    return unique;
  });
}

const widthOf = (texts: unknown[]) => Math.min(60, Math.max(8, ...texts.map((text) => String(text ?? '').length)) + 2);

/** An .xlsx file with a sheet for each table. The library loads with the first one. */
export async function writeSpreadsheet(sheets: readonly SpreadsheetTable[]): Promise<Blob> {
  const { default: writeExcelFile } = await import('write-excel-file/browser');
  const names = sheetNames(sheets);
  const written = sheets.map(({ columns, rows }, index) => ({
    sheet: names[index],
    stickyRowsCount: 1,
    // The first rows suffice to find the width of a column.
    columns: columns.map((title, at) => ({ width: widthOf([title, ...rows.slice(0, 100).map((row) => row[at])]) })),
    data: [columns.map((value) => ({ value, fontWeight: 'bold' as const })), ...rows],
  }));
  return writeExcelFile(written).toBlob();
}
