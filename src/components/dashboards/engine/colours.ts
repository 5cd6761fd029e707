import { perSession } from '../../../base/index.ts';
import { chartColour } from '../../../media/index.ts';

/** Numbers of colours in the palette, by column and member. */
const known = perSession(() => new Map<string, Map<string, number>>());
const paletteSize = 10;

/**
 * Colours for the members of a column, such as its regions. A member keeps its colour in all tiles, whatever the
 * filters are, unless another one in the same drawing has it already.
 */
export function memberColours(column: string, members: readonly string[]): string[] {
  const name = column.toUpperCase();
  const places = known().get(name) ?? new Map<string, number>();
  known().set(name, places);
  for (const member of members) if (!places.has(member)) places.set(member, places.size);
  const taken = new Set<number>();
  return members.map((member) => {
    let place = places.get(member)! % paletteSize;
    while (taken.has(place) && taken.size < paletteSize) place = (place + 1) % paletteSize;
    taken.add(place);
    return chartColour(place);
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
