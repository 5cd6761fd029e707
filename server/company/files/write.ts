// Writes PDFs, archives and pictures for the sample company. They are created anew at each request.

const bytes = (text: string) => new TextEncoder().encode(text);

function join(parts: Uint8Array[]): Uint8Array<ArrayBuffer> {
  const whole = new Uint8Array(parts.reduce((length, part) => length + part.length, 0));
  let offset = 0;
  for (const part of parts) {
    whole.set(part, offset);
    offset += part.length;
  }
  return whole;
}

const pdfText = (text: string) => text.replace(/[\\()]/g, '\\$&').replace(/[^\x20-\x7e]/g, ' ');

/** Texts that stand on one line, each with its distance from the left edge in points. */
export type PdfCells = [left: number, text: string][];

/** A PDF. Each page holds the title, its lines and a page number. */
export function writePdf(title: string, pages: (string | PdfCells)[][]): Uint8Array<ArrayBuffer> {
  // The objects are counted from 1. Each page is two of them, from number 4 on: the page itself and its content.
  const objects = [
    '<</Type/Catalog/Pages 2 0 R>>',
    `<</Type/Pages/Count ${pages.length}/Kids[${pages.map((_, index) => `${4 + index * 2} 0 R`).join(' ')}]>>`,
    '<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>',
    ...pages.flatMap((lines, index) => {
      const head = `BT /F 18 Tf 56 780 Td (${pdfText(title)}) Tj ET\n`;
      const foot = `BT /F 9 Tf 56 40 Td (Page ${index + 1} of ${pages.length}) Tj ET\n`;
      const body = lines
        .flatMap((line, at) =>
          (typeof line === 'string' ? ([[56, line]] satisfies PdfCells) : line).map(
            ([left, text]) => `BT /F 11 Tf ${left} ${744 - at * 18} Td (${pdfText(text)}) Tj ET\n`,
          ),
        )
        .join('');
      const content = head + body + foot;
      const page = `/MediaBox[0 0 595 842]/Resources<</Font<</F 3 0 R>>>>/Contents ${5 + index * 2} 0 R`;
      return [`<</Type/Page/Parent 2 0 R${page}>>`, `<</Length ${content.length}>>stream\n${content}endstream`];
    }),
  ];
  let text = '%PDF-1.4\n';
  const offsets = objects.map((object, index) => {
    const offset = text.length;
    text += `${index + 1} 0 obj\n${object}\nendobj\n`;
    return `${String(offset).padStart(10, '0')} 00000 n \n`;
  });
  const count = objects.length + 1;
  const table = `xref\n0 ${count}\n0000000000 65535 f \n${offsets.join('')}`;
  return bytes(`${text}${table}trailer<</Size ${count}/Root 1 0 R>>\nstartxref\n${text.length}\n%%EOF`);
}

const crcTable = Array.from({ length: 256 }, (_, index) => {
  let value = index;
  for (let bit = 0; bit < 8; bit++) value = value & 1 ? 0xedb88320 ^ (value >>> 1) : value >>> 1;
  return value >>> 0;
});
/** CRC-32 of the data. Zip archives and PNGs require it. */
const checksum = (data: Uint8Array) =>
  (data.reduce((sum, byte) => crcTable[(sum ^ byte) & 255]! ^ (sum >>> 8), 0xffffffff) ^ 0xffffffff) >>> 0;

/** Numbers of 2 or 4 bytes, the lowest byte first. */
function numbers(...values: [size: 2 | 4, value: number][]): Uint8Array {
  return join(
    values.map(([size, value]) => Uint8Array.from({ length: size }, (_, index) => (value >>> (8 * index)) & 255)),
  );
}

/** A zip archive of text files, without compression. */
export function writeZip(files: Record<string, string>): Uint8Array<ArrayBuffer> {
  const parts: Uint8Array[] = [];
  const directory: Uint8Array[] = [];
  let offset = 0;
  for (const [name, text] of Object.entries(files)) {
    const [path, content] = [bytes(name), bytes(text)];
    // The file's own header and its entry in the directory have these fields in common.
    const versionAndTime = numbers([2, 20], [2, 0], [2, 0], [4, 0]);
    const sizes = numbers([4, checksum(content)], [4, content.length], [4, content.length]);
    const fields = join([versionAndTime, sizes, numbers([2, path.length], [2, 0])]);
    const file = join([numbers([4, 0x04034b50]), fields, path, content]);
    const attributes = numbers([2, 0], [2, 0], [2, 0], [4, 0], [4, offset]);
    directory.push(join([numbers([4, 0x02014b50], [2, 20]), fields, attributes, path]));
    parts.push(file);
    offset += file.length;
  }
  const size = directory.reduce((length, part) => length + part.length, 0);
  const count = directory.length;
  const end = numbers([4, 0x06054b50], [2, 0], [2, 0], [2, count], [2, count], [4, size], [4, offset], [2, 0]);
  return join([...parts, ...directory, end]);
}

/** A grey PNG like a photo of a printed sheet on the floor. The seed changes its place and its lines. */
export async function paintPicture(width: number, height: number, seed: number): Promise<Uint8Array<ArrayBuffer>> {
  const pixels = new Uint8Array((width + 1) * height);
  const [left, top] = [width * (0.15 + (seed % 3) * 0.05), height * 0.12];
  const [right, bottom] = [left + width * 0.6, top + height * 0.76];
  const lineHeight = Math.floor(height / 40);
  for (let y = 0; y < height; y++) {
    // Each line begins with a byte for its filter.
    const row = y * (width + 1) + 1;
    const onPaper = y > top && y < bottom;
    const isLine = Math.floor(y / lineHeight) % 2 === 1 && y > top + 2 * lineHeight && y < bottom - 2 * lineHeight;
    for (let x = 0; x < width; x++) {
      const paper = onPaper && x > left && x < right;
      const ink = paper && isLine && x > left + lineHeight && x < right - lineHeight * (1 + ((y * seed) % 7));
      pixels[row + x] = ink ? 40 : paper ? 235 : 90 + (((x >> 7) + (y >> 7) + seed) % 3) * 12;
    }
  }
  const packed = new Response(new Blob([pixels]).stream().pipeThrough(new CompressionStream('deflate')));
  const bigEndian = (value: number) => numbers([4, value]).reverse();
  const chunk = (type: string, data: Uint8Array) => {
    const content = join([bytes(type), data]);
    return join([bigEndian(data.length), content, bigEndian(checksum(content))]);
  };
  return join([
    Uint8Array.of(137, 80, 78, 71, 13, 10, 26, 10),
    chunk('IHDR', join([bigEndian(width), bigEndian(height), Uint8Array.of(8, 0, 0, 0, 0)])),
    chunk('IDAT', new Uint8Array(await packed.arrayBuffer())),
    chunk('IEND', new Uint8Array()),
  ]);
}
