/** A text on a page, with its distances from the left and the lower edge in points. */
interface Piece {
  text: string;
  left: number;
  bottom: number;
}

const textPattern = /BT \/\w+ [\d.]+ Tf ([\d.]+) ([\d.]+) Td \(((?:\\.|[^\\)])*)\) Tj ET/g;

/**
 * Lines of a PDF from top to bottom, each with its texts from left to right. Reads only uncompressed PDFs, such as
 * `writePdf` makes; for others the result is empty.
 */
export function readPdfLines(content: Uint8Array): Piece[][] {
  const lines: Piece[][] = [];
  for (const page of new TextDecoder('latin1').decode(content).split('endstream')) {
    const pieces = Array.from(page.matchAll(textPattern), ([, left, bottom, text = '']) => ({
      text: text.replace(/\\(.)/g, '$1').trim(),
      left: Number(left),
      bottom: Number(bottom),
    })).filter(({ text }) => text);
    pieces.sort((one, other) => other.bottom - one.bottom || one.left - other.left);
    let currentLine: Piece[] | undefined;
    for (const piece of pieces) {
      if (currentLine?.[0]?.bottom === piece.bottom) currentLine.push(piece);
      else lines.push((currentLine = [piece]));
    }
  }
  return lines;
}
