/*
 * Shows the visits of one day on a map and in a list, and steps from day to day. Opening a day
 * asks for the style sheet and the visits together, then draws the pins, and after them the rows,
 * whose details are filled in as each transformation ends. The user's position is sought
 * separately and may arrive before or after the visits, so the map is redrawn from stored pins and
 * position whenever either changes. Answers for a day that has since been left are dropped by
 * comparing their date with the current one.
 */
import { addDays, isToday } from 'date-fns';
import { formatDate, messageOf, VeltoConstants, writeLog } from '../../base/index.ts';
import { nativeShell } from '../../bridges/index.ts';
import {
  readVisitMap,
  visitMapServlet,
  writeVisitXml,
  type Position,
  type ShownVisit,
  type VisitMap,
} from '../../contract/index.ts';
import { h, showMarkup, Widget } from '../../kit/index.ts';
import { mapService, MapView, type Pin } from '../../media/index.ts';
import { askNewest, cachedSource, SuiteAnswer, transformXml, type CachedQuestion } from '../../objects/index.ts';
import { failureNote, unreachedReason } from '../../widgets/index.ts';
import './visits.css';

interface VisitMapSettings {
  calObjName: string;
  /** The code of the person whose visits show; empty for the user's own. */
  userArg: string;
  /** The name of the person whose visits show. */
  calendarFor: string;
  date: Date;
}

/**
 * Tries the same reader that later builds the value, so a text that makes it throw, such as half
 * an answer, does not count as usable.
 */
function isVisitMap(text: string): boolean {
  try {
    return Boolean(readVisitMap(text));
  } catch {
    return false;
  }
}

/** The visits of a day: on a map, and in a list with their details beside it. */
export class VisitMapView extends Widget {
  /** The day with the buttons for the previous and the next one. */
  readonly bar: HTMLElement;
  private readonly day = h('span', { class: 'visitDay', 'aria-live': 'polite' });
  private readonly map = new MapView({ title: 'Map of the visits' });
  private readonly list = h('ol', { class: 'visitList' });
  /**
   * The day last asked for, which may not be drawn yet. A running open() compares its own date
   * with this to learn whether it is still wanted.
   */
  private date: Date;
  /**
   * The pins of the day now drawn, kept so that the map can be drawn again when only the user's
   * position is new.
   */
  private pins: Pin[] = [];
  private userPosition: Position | null = null;
  /** The style sheet that draws the details of a visit. It is requested only once. */
  private styleSheet: Promise<string> | undefined;

  constructor(private readonly settings: VisitMapSettings) {
    super(h('div', { class: 'visitMap' }));
    this.date = settings.date;
    // The date is read at the moment of the press, not when the button is made. Two quick presses
    // on the next day therefore move two days, even if the first is still loading.
    const step = (days: number, name: string, style: string) => {
      const go = () => void this.open(addDays(this.date, days));
      return h('button', { type: 'button', class: style, 'aria-label': name, onclick: go });
    };
    // The bar is not put into the view's own element, so whoever creates the view must place it
    // and take it away.
    this.bar = h(
      'div',
      { class: 'visitBar' },
      step(-1, 'Previous day', 'visitStep'),
      this.day,
      step(1, 'Next day', 'visitStep next'),
    );
    this.map.element.classList.add('mapHTML');
    this.element.append(h('div', { class: 'mapContainer' }, this.map.element), this.list);
    this.onDispose(() => this.map.dispose());
    void this.open(this.date);
    void this.findUserPosition();
  }

  private question(action: string, parameters: Record<string, string> = {}): CachedQuestion {
    const { calObjName: obj_name, userArg: USER_ARG } = this.settings;
    const allParameters = { action, obj_name, provider_type: 'MAP', USER_ARG, ...parameters };
    // Object, person, action and parameter values are all part of the name, so each day has a name
    // of its own. For 'visit_calendar' and an empty USER_ARG the style sheet's name is
    // 'VISIT_MAP_visit_calendar__GET_XSL'.
    const name = ['VISIT_MAP', obj_name, USER_ARG, action, ...Object.values(parameters)].join('_');
    return { servlet: visitMapServlet, parameters: allParameters, name, quiet: true };
  }

  private async open(date: Date): Promise<void> {
    this.date = date;
    this.day.replaceChildren(
      `${isToday(date) ? 'Today, ' : ''}${formatDate(date, 'EEE dd MMM yyyy')}`,
      h('small', {}, this.settings.calendarFor),
    );
    this.list.setAttribute('aria-busy', 'true');
    this.showMessage('Loading…');
    try {
      // The promise is kept, not the text, so a second day opened while the first still loads
      // shares the same request.
      this.styleSheet ??= askNewest(this.question('GET_XSL'));
      const day = formatDate(date, VeltoConstants.applDateFormat);
      const question = { ...this.question('GET_DATA', { date: day }), isUsable: isVisitMap };
      const answer = new SuiteAnswer(cachedSource(question, readVisitMap));
      const [styleSheet] = await Promise.all([this.styleSheet, answer.reload()]);
      // The dates are compared as objects, not by their day. Trying again passes the same object
      // on and so stays current, while a step makes a new one and outdates the calls before it.
      if (date !== this.date || this.disposed) return;
      // Without a value there is nothing to draw, and the catch below shows the note. A value that
      // comes with a failure is drawn all the same, with a note put above it.
      if (!answer.value) throw new Error(answer.failure ?? '');
      this.draw(answer.value, styleSheet);
      if (answer.failure === null) return;
      const words = `${unreachedReason()} The visits are as you last saw them.`;
      this.list.prepend(
        h(
          'li',
          { class: 'visitNote' },
          failureNote(words, null, () => this.open(date)),
        ),
      );
    } catch (error) {
      // A rejected promise, if kept, would make every later day fail as well. It is dropped before
      // the date is checked, so that an outdated call clears it too.
      this.styleSheet = undefined;
      if (date !== this.date || this.disposed) return;
      // Otherwise the pins of the day before would stay on the map beside the message that this
      // day could not be loaded.
      this.pins = [];
      this.drawMap();
      this.showMessage(failureNote('The visits could not be loaded.', error, () => this.open(date)));
    } finally {
      // An outdated call leaves the mark alone, because the newer call has set it for itself and
      // is still loading.
      if (date === this.date) this.list.removeAttribute('aria-busy');
    }
  }

  /** Draws the map around the visits, wherever the user is. On a day without visits it shows his surroundings. */
  private drawMap(): void {
    const { userPosition, pins } = this;
    const extraPins = userPosition ? [{ ...userPosition, title: 'You are here', colour: 'var(--good)' }] : [];
    this.map.draw({ pins, extraPins, centre: userPosition ?? undefined });
  }

  private showMessage(...words: (string | Node)[]): void {
    this.list.replaceChildren(h('li', { class: 'visitNote' }, h('div', { role: 'status' }, ...words)));
  }

  private draw({ visits, lastSeen }: VisitMap, styleSheet: string): void {
    const locatedVisits = visits.filter(({ position }) => position);
    const pins: Pin[] = locatedVisits.map((visit) => ({
      ...visit.position!,
      title: `Visit ${visit.symbol}`,
      symbol: visit.symbol,
      colour: 'var(--primary)',
      // A function rather than finished content, so drawing the pins does not yet look up an
      // address for each visit.
      createPopupContent: () => this.drawDetails(visit, styleSheet, true),
    }));
    // These must come after the visits' pins: the rows below use a visit's index among the located
    // visits as its index among the pins.
    for (const position of lastSeen) pins.push({ ...position, title: 'Last seen here', colour: 'var(--badge)' });
    this.pins = pins;
    this.drawMap();
    // The map has been drawn by now, so places where the person was last seen show even on a day
    // without visits.
    if (!visits.length) return this.showMessage('There are no visits on this day.');
    this.list.replaceChildren(
      ...visits.map((visit) => {
        const details = h('div', { class: 'visitDetails' });
        // The row is placed at once and filled later, so the visits keep their order whichever is
        // transformed first. drawDetails() catches a failed transformation itself and gives a
        // sentence instead.
        void this.drawDetails(visit, styleSheet).then((drawn) => details.replaceChildren(drawn));
        // Visits without a position have no pin and get -1. If the first and third of three visits
        // have one, the third has index 1 here, not 2.
        const pinIndex = locatedVisits.indexOf(visit);
        if (pinIndex < 0) return h('li', {}, h('span', { title: 'Not on the map' }, visit.symbol), details);
        const label = `Show visit ${visit.symbol} on the map`;
        const symbol = h('button', { type: 'button', 'aria-label': label }, visit.symbol);
        // The whole row does what its number does, but for the links in it.
        const show = ({ target }: Event) => {
          // This finds the nearest pressable element around the click. A link in the details is
          // found and left to do its own work; plain text finds none, and the number finds itself,
          // so both press the pin.
          const pressed = (target as Element).closest('a, button, [role="button"], [onclick], [data-onclick]');
          if (!pressed || pressed === symbol) this.map.press(pinIndex);
        };
        return h('li', { class: 'visitPlace', onclick: show }, symbol, details);
      }),
    );
  }

  /**
   * Draws the details of a visit by the style sheet. In the map's popup they include the address if the visit asks for
   * it.
   */
  private async drawDetails(visit: ShownVisit, styleSheet: string, isOnMap = false): Promise<HTMLElement> {
    const needsAddress = isOnMap && visit.hasLocality && visit.position;
    // If the address cannot be found it is left empty, and the details are drawn without it.
    const address = needsAddress ? await mapService.findAddress(visit.position!).catch(() => '') : '';
    try {
      const block = h('div');
      // The markup must be complete before the map measures it.
      await showMarkup(block, await transformXml(writeVisitXml(visit, address), styleSheet));
      return block;
    } catch (error) {
      writeLog(`A visit cannot be drawn: ${messageOf(error)}`);
      return h('p', {}, 'The details of this visit cannot be read.');
    }
  }

  private async findUserPosition(): Promise<void> {
    try {
      const { latitude, longitude } = await nativeShell.position();
      // Coordinates that are missing or NaN are dropped here, so userPosition is either null or a
      // pair of finite numbers.
      if (!Number.isFinite(latitude) || !Number.isFinite(longitude)) return;
      this.userPosition = { latitude, longitude };
      this.drawMap();
    } catch (error) {
      writeLog(`The map does without the user's position: ${messageOf(error)}`);
    }
  }
}
