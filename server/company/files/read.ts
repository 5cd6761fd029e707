/** A text of a page, with its distance from the left and the lower edge. */
interface Piece {
  text: string;
  left: number;
  height: number;
}

const textPattern = /BT \/\w+ [\d.]+ Tf ([\d.]+) ([\d.]+) Td \(((?:\\.|[^\\)])*)\) Tj ET/g;

/**
 * Texts of a PDF, line by line from above, each line from the left. It reads PDFs whose content is not packed, such as
 * `writePdf` makes; of others there are none.
 */
export function readPdfLines(content: Uint8Array): Piece[][] {
  const lines: Piece[][] = [];
  for (const page of new TextDecoder('latin1').decode(content).split('endstream')) {
    const pieces = Array.from(page.matchAll(textPattern), ([, left, height, text = '']) => ({
      text: text.replace(/\\(.)/g, '$1').trim(),
      left: Number(left),
      height: Number(height),
    })).filter(({ text }) => text);
    pieces.sort((one, other) => other.height - one.height || one.left - other.left);
    let last: Piece[] | undefined;
    for (const piece of pieces) {
      if (last?.[0]?.height === piece.height) last.push(piece);
      else lines.push((last = [piece]));
    }
  }
  return lines;
}
