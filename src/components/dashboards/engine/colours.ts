import { perSession } from '../../../base/index.ts';
import { chartColour } from '../../../media/index.ts';

/** By column: a number for each member, in the order in which they first appeared. It chooses the member's colour. */
const colourNumbers = perSession(() => new Map<string, Map<string, number>>());
const paletteSize = 10;

/**
 * Colours for the members of a column, such as its regions. A member keeps its colour in all tiles, whatever the
 * filters are, unless another one in the same drawing has it already.
 */
export function memberColours(column: string, members: readonly string[]): string[] {
  const name = column.toUpperCase();
  const numbers = colourNumbers().get(name) ?? new Map<string, number>();
  colourNumbers().set(name, numbers);
  for (const member of members) if (!numbers.has(member)) numbers.set(member, numbers.size);
  const usedNumbers = new Set<number>();
  return members.map((member) => {
    let number = numbers.get(member)! % paletteSize;
    while (usedNumbers.has(number) && usedNumbers.size < paletteSize) number = (number + 1) % paletteSize;
    usedNumbers.add(number);
    return chartColour(number);
  });
}

let context: CanvasRenderingContext2D | undefined;

/** Red, green and blue of a colour as style sheets write it; white for a text that is none. */
export function rgbOf(colour: string): number[] {
  context ??= document.createElement('canvas').getContext('2d')!;
  context.fillStyle = '#ffffff';
  context.fillStyle = colour;
  const parts = /^#(..)(..)(..)$/.exec(context.fillStyle)?.slice(1) ?? [];
  return parts.length ? parts.map((part) => parseInt(part, 16)) : [255, 255, 255];
}
