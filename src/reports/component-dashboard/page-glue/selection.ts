import type { PageFunctions, SelectedText } from '../../../contract/index.ts';

/** A word on the line of the selection. `offset` counts the characters before it in the document. */
interface Piece {
  text: string;
  offset: number;
  left: number;
  right: number;
}

/** The text nodes of a document that stand on one line with a box, from left to right. */
function piecesBeside(root: Node, { top, bottom }: DOMRect): Piece[] {
  const document = root.ownerDocument ?? (root as Document);
  const texts = document.createTreeWalker(root, NodeFilter.SHOW_TEXT);
  const pieces: Piece[] = [];
  let nodeOffset = 0;
  for (let node = texts.nextNode() as Text | null; node; node = texts.nextNode() as Text | null) {
    const range = document.createRange();
    // A text may run over several lines: each word has its own box.
    for (const { 0: text, index } of node.data.matchAll(/\S+/g)) {
      range.setStart(node, index);
      range.setEnd(node, index + text.length);
      const box = range.getBoundingClientRect();
      const middle = (box.top + box.bottom) / 2;
      if (box.width && middle > top && middle < bottom)
        pieces.push({ text, offset: nodeOffset + index, left: box.left, right: box.right });
    }
    nodeOffset += node.length;
  }
  return pieces.sort((one, other) => one.left - other.left);
}

const join = (pieces: Piece[]): string => pieces.map(({ text }) => text).join(' ');

/** The words nearest to the selection, up to a gap, to another label or to a figure, which is another value. */
function labelOf(before: Piece[], lineHeight: number): Piece[] {
  let start = before.length - 1;
  // "Date        : 12/03/2027": the separator may stand apart from its label.
  if (/^[:.]$/.test(before[start]?.text ?? '')) start--;
  while (start > 0) {
    const [word, next] = [before[start - 1]!, before[start]!];
    if (next.left - word.right > lineHeight || /\d|:$/.test(word.text)) break;
    start--;
  }
  return before.slice(Math.max(start, 0));
}

/**
 * The rest of the words in which a selection begins and ends: a pointer easily misses a letter, and half a value is a
 * wrong one. A word begins behind a colon, too ("Total:112.40").
 */
function restOfWords({ startContainer, startOffset, endContainer, endOffset }: Range): [head: string, tail: string] {
  const textOf = (node: Node) => (node.nodeType === Node.TEXT_NODE ? (node.nodeValue ?? '') : '');
  const [start, end] = [textOf(startContainer), textOf(endContainer)];
  const head = /\S/.test(start.charAt(startOffset)) ? /[^\s:]*$/.exec(start.slice(0, startOffset))![0] : '';
  const tail = /\S/.test(end.charAt(endOffset - 1)) ? /^\S*/.exec(end.slice(endOffset))![0] : '';
  return [head, tail];
}

/** The selected text, with the label before it on its line. */
function readSelection(isWholeLine: boolean): SelectedText | null {
  const { activeElement } = document;
  const frame = activeElement instanceof HTMLIFrameElement ? activeElement.contentDocument : null;
  const selection = (frame ?? document).getSelection();
  const selected = selection?.toString().trim();
  if (!selection || !selected) return null;
  const range = selection.getRangeAt(0).cloneRange();
  const [head, tail] = restOfWords(range);
  if (head) range.setStart(range.startContainer, range.startOffset - head.length);
  const text = head + selected + tail;
  const { commonAncestorContainer: common } = range;
  const element = common instanceof Element ? common : common.parentElement;
  const root = element?.closest('.pdf-page, .qvContentPlugin, .qv-root, body') ?? (frame ?? document).body;
  const box = range.getClientRects()[0] ?? range.getBoundingClientRect();
  const line = piecesBeside(root, box);
  const before = line.filter(({ left }) => left < box.left - 1);
  const label = isWholeLine ? before : labelOf(before, box.height);
  return {
    Text: text,
    Label: join(label),
    LabelPosition: label[0]?.offset ?? -1,
    all_text: join(line),
    all_text_val: text,
  };
}

/** Tells components which text the user has selected in a document, and the label before it on its line. */
export const processSelection: PageFunctions['processSelection'] = {
  getLabelForSelection: (isWholeLine, answer) => answer(readSelection(isWholeLine)),
};
