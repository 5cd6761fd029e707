import { readPosition, writePosition, type Place } from '../../contract/index.ts';
import { h } from '../../kit/index.ts';
import { mapService } from '../../media/index.ts';
import { SuggestBox } from '../../widgets/index.ts';

/** Finds places for a typed text. A typed position is a place too, even if the service is out of reach. */
function findPlaces(typed: string, signal: AbortSignal): Place[] | Promise<Place[]> {
  const position = readPosition(typed);
  if (!position) return mapService.findPlaces(typed, signal);
  return [{ ...position, name: 'This position', address: writePosition(position) }];
}

/** Tells the user that the text in a search box is no place of his yet. */
export const unchosenText = (typed: string): string => `Please choose a place for "${typed}", or clear the text.`;

/** Offers places under a text box while the user types. The box must stand in the page's tree already. */
export const searchPlaces = (box: HTMLInputElement, pick: (place: Place) => void): SuggestBox<Place> =>
  new SuggestBox<Place>(box, {
    find: findPlaces,
    draw: ({ name, address }) => [
      h('div', { class: 'recordTexts' }, h('span', {}, name), h('span', { class: 'recordDetail' }, address)),
    ],
    pick,
    minLength: 2,
    picksOnlyOption: true,
    emptyText: 'No results found',
  });
