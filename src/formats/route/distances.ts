import { figureLanguage } from '../../base/index.ts';
import { readPosition, type Position } from '../../contract/index.ts';
import { mapService } from '../../media/index.ts';

export const positionsOf = (points: readonly string[]): Position[] =>
  points.flatMap((point) => readPosition(point) ?? []);

export interface Distances {
  /** The way by road, or straight lines between the places if the service gives no way. */
  line: Position[];
  /** Length of the way from each place to the next; empty if unknown. */
  metres: number[];
}

export async function findDistances(points: readonly string[]): Promise<Distances> {
  const line = positionsOf(points);
  if (line.length < 2) return { line, metres: [] };
  return mapService.findWay(line).catch(() => ({ line, metres: [] }));
}

export function distanceText(metres: number): string {
  const isFar = metres >= 1000;
  const amount = isFar ? metres / 1000 : metres;
  return `${amount.toLocaleString(figureLanguage, { maximumFractionDigits: isFar ? 1 : 0 })} ${isFar ? 'km' : 'm'}`;
}
