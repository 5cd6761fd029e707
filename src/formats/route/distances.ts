import { readPosition, type Position } from '../../contract/index.ts';
import { mapService } from '../../media/index.ts';

export const positionsOf = (points: readonly string[]): Position[] =>
  points.flatMap((point) => readPosition(point) ?? []);

export interface Distances {
  /** The way by road; straight lines where it isn't known. */
  line: Position[];
  /** The length of each part of the way; empty if unknown. */
  metres: number[];
}

export async function findDistances(points: readonly string[]): Promise<Distances> {
  const line = positionsOf(points);
  if (line.length < 2) return { line, metres: [] };
  return mapService.findWay(line).catch(() => ({ line, metres: [] }));
}

export function tellDistance(metres: number): string {
  const isFar = metres >= 1000;
  const amount = isFar ? metres / 1000 : metres;
  return `${amount.toLocaleString(undefined, { maximumFractionDigits: isFar ? 1 : 0 })} ${isFar ? 'km' : 'm'}`;
}
