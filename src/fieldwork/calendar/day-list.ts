/*
 * Lists the entries of one day as cards with their details. Showing a day replaces all cards and
 * remembers the entry of each new one. The cards get no handlers here: whoever handles an event
 * passes its target to `entryAt` to learn which entry is meant.
 */
import { formatDate } from '../../base/index.ts';
import type { Appointment } from '../../contract/index.ts';
import { h, Widget } from '../../kit/index.ts';
import { dayKey, type Month } from './data.ts';
import { colourOf, spanText } from './entries.ts';
import './day-list.css';
import { emptyDay, isMultiDay } from './entry-places.ts';

/** The list of a day's entries with their details, for which a month has no room. */
export class DayList extends Widget {
  private readonly heading = h('h2', { class: 'headerLabel-calendar' });
  private readonly list = h('div', { class: 'moreMonthlyDataPanel' });
  /**
   * The keys are weak, so cards that were replaced need not be removed from the map.
   */
  private readonly entries = new WeakMap<Element, Appointment>();

  constructor() {
    super(h('section', { class: 'moreDataContainer' }));
    this.element.append(this.heading, this.list);
  }

  show(day: Date, month: Month | undefined, canMove: (entry: Appointment) => boolean, isLoading: boolean): void {
    this.heading.textContent = formatDate(day, 'EEEE d MMMM');
    // The day is looked up by its first moment, so `day` may have any time. A month that is not
    // loaded and a day without entries both give the empty day.
    const { long, timed } = month?.days.get(dayKey(day)) ?? emptyDay;
    const entries = [...long, ...timed];
    const cards = entries.map((entry) => this.drawCard(entry, canMove(entry)));
    // Without cards, the note tells a loaded month with a free day from one that is still on its
    // way. It stays blank if nothing is loaded or loading.
    const emptyNote = h('p', { class: 'cal-nothing' }, month ? 'Nothing on this day' : isLoading ? 'Loading' : '');
    // The note is no list item, so the element is a list only while it holds cards.
    this.list.role = cards.length ? 'list' : null;
    this.list.replaceChildren(...(cards.length ? cards : [emptyNote]));
  }

  /**
   * The target may be a text inside the card or its delete button; both lead to the same entry.
   * The caller has to tell them apart.
   */
  entryAt(target: EventTarget | null): Appointment | undefined {
    const card = (target as Element).closest('.calendarFeedDiv');
    return card ? this.entries.get(card) : undefined;
  }

  private drawCard(entry: Appointment, canMove: boolean): HTMLElement {
    const { title, location, description, attendees } = entry;
    // An array is returned so that a detail without text adds no element at all.
    const line = (style: string, text: string) => (text ? [h('span', { class: style }, text)] : []);
    const opener = h(
      'button',
      { type: 'button', class: 'cal-card' },
      h('span', { class: 'mainTitleFeed' }, title.trim()),
      ...line('subTitleFeed', isMultiDay(entry) ? '' : spanText(entry)),
      ...line('locationCalfeed', location),
      ...line('childSubTitleFeed', description),
      ...line('calendarSalesNameViewPanel', attendees.join(', ')),
    );
    const card = h('div', { class: 'calendarFeedDiv', role: 'listitem', style: colourOf(entry) }, opener);
    // The delete button stands beside the opener, not in it, because HTML allows no button within
    // a button.
    if (canMove)
      card.append(h('button', { type: 'button', class: 'deleteFeedLabel', 'aria-label': `Delete ${title}` }));
    this.entries.set(card, entry);
    return card;
  }
}
