/*
 * Answers map requests: JSON for places, addresses, heights and ways by action, and drawn tiles by
 * path.
 */
import { readPosition, type Position } from '../../src/contract/index.ts';
import { addressOf, drawTile, findPlaces, heightOf, wayBetween } from '../company/places.ts';
import type { Call, Conversation } from '../suite.ts';

/**
 * Positions are separated by "~". Parts that cannot be read are dropped, so the list may be
 * shorter than the input, or empty.
 */
const stopsOf = ({ get }: Call): Position[] =>
  get('at')
    .split('~')
    .flatMap((at) => readPosition(at) ?? []);

const answers: Record<string, (call: Call) => unknown> = {
  PLACES: ({ get }) => findPlaces(get('text')),
  ADDRESS: (call) => ({ address: stopsOf(call).map(addressOf).join() }),
  // Without a position the height is undefined, and JSON leaves the key out.
  HEIGHT: (call) => ({ height: stopsOf(call).map(heightOf)[0] }),
  WAY: (call) => wayBetween(stopsOf(call)),
};

export const conversations: Conversation[] = [
  ...Object.entries(answers).map(([action, answer]) => ({
    path: 'MapServiceServlet',
    action,
    answer: (call: Call) => ({ type: 'application/json', body: JSON.stringify(answer(call)) }),
  })),
  {
    path: 'MapTiles/',
    answer({ path }) {
      // "MapTiles/3/5/2" gives zoom 3, column 5 and row 2.
      const [zoom = 0, column = 0, row = 0] = path.match(/\d+/g)!.map(Number);
      return { type: 'image/svg+xml', body: drawTile(zoom, column, row) };
    },
  },
];
