/*
 * Writes a workbook with two tables of the same name, then unpacks the archive and checks its XML
 * as text. The unpacking goes by the list of entries at the archive's end, which gives each file's
 * name, size and place.
 */
import { expect, test } from 'vitest';
import { writeSpreadsheet, type SpreadsheetTable } from './index.ts';

/** The files of an archive, by their names. */
async function unpack(archive: Blob): Promise<Map<string, string>> {
  const data = new DataView(await archive.arrayBuffer());
  const files = new Map<string, string>();
  const text = (from: number, length: number) => new TextDecoder().decode(data.buffer.slice(from, from + length));
  for (let at = 0; at < data.byteLength - 30; at++) {
    // An entry of the list at the end of the archive
    if (data.getUint32(at, true) !== 0x02014b50) continue;
    // The packed size comes from this list, since an entry's own header may leave it at zero.
    const [method, size, nameLength] = [
      data.getUint16(at + 10, true),
      data.getUint32(at + 20, true),
      data.getUint16(at + 28, true),
    ];
    const entry = data.getUint32(at + 42, true);
    // The content follows a header of 30 bytes, a name and an extra field. The lengths are read
    // anew here, as the extra field may differ from the one in the list.
    const begin = entry + 30 + data.getUint16(entry + 26, true) + data.getUint16(entry + 28, true);
    const packed = new Blob([data.buffer.slice(begin, begin + size)]).stream();
    // Method 0 means stored as it is.
    const content = method ? packed.pipeThrough(new DecompressionStream('deflate-raw')) : packed;
    files.set(text(at + 46, nameLength), await new Response(content).text());
  }
  return files;
}

test('sheets have names that spreadsheet programs take, numbers stay numbers, and texts are no formulas', async () => {
  // These 37 characters exceed the limit of 31. The first sheet gets the name cut at 31, the
  // second the first 26 characters and " (2)", which makes 30.
  const name = 'Sales/region [2026]: what was ordered';
  const sheet: SpreadsheetTable = {
    name,
    columns: ['Name', 'Total'],
    rows: [
      ['=1+1', 12.5],
      ['Deli & Co', null],
    ],
  };
  const files = await unpack(await writeSpreadsheet([sheet, { ...sheet, rows: [] }]));
  const names = [...files.get('xl/workbook.xml')!.matchAll(/<sheet [^>]*name="([^"]*)"/g)].map(([, known]) => known!);
  expect(new Set(names).size).toBe(2);
  for (const known of names) expect(known).toMatch(/^[^[\]:*?/\\]{1,31}$/);
  const cells = files.get('xl/worksheets/sheet1.xml')!;
  expect(cells).toContain('<v>12.5</v>');
  // The text "=1+1" must be found among the shared strings instead.
  expect(cells).not.toContain('<f>');
  expect(files.get('xl/sharedStrings.xml')).toContain('=1+1');
});
