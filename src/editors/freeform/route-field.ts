/*
 * Edits a route as a list of text boxes over one string. `show` splits the string into `places`
 * and `draw` builds a row for each, with an empty row at the end for adding. Every edit hands a
 * new list to `change`, which cleans it, draws all rows anew and commits.
 */
import { mdiClose, mdiPlus } from '@mdi/js';
import { h, icon } from '../../kit/index.ts';
import { InputField, type FieldSettings } from '../../widgets/index.ts';

/** Separates the places in the value. */
const separator = '|';

/** The places of a route, in the order in which it passes them. */
export class RouteField extends InputField<HTMLDivElement> {
  /**
   * Only declared, because `show` sets it while the base constructor runs; a real field would be
   * reset to undefined afterwards.
   */
  declare private places: string[];

  constructor(settings: FieldSettings) {
    super(h('div', { role: 'group', 'aria-label': settings.label }), settings, 'custom');
  }

  protected override read(): string {
    return this.places.join(separator);
  }

  protected override show(value: string): void {
    // Blank parts are dropped, so "A||B" gives two places and an empty value gives none.
    this.places = value.split(separator).filter((place) => place.trim());
    this.draw();
  }

  private draw(): void {
    const { control, places, settings, fieldId } = this;
    const last = places.length - 1;
    const rows = places.map((place, at) => {
      // Three places get the from, middle and to styles in turn. A single place gets none, as it
      // is both start and end.
      const style = last < 1 ? '' : at === 0 ? 'fromLocation' : at === last ? 'toLocation' : 'middleLocation';
      const box = h('input', { id: `${fieldId}.to${at}`, class: 'to', value: place, readonly: settings.readOnly });
      box.ariaLabel = `Place ${at + 1}`;
      // An emptied box gives '', which `change` filters out, so clearing a place removes it.
      box.addEventListener('change', () => this.change(places.with(at, box.value.trim())));
      const remove = () => this.change(places.filter((_, other) => other !== at));
      const close = { type: 'button', 'aria-label': `Remove ${place}`, class: 'routeButton', onclick: remove };
      const buttons = settings.readOnly ? [] : [h('button', close, icon(mdiClose))];
      return h('div', { class: 'routePlace' }, h('span', { class: style, 'aria-hidden': true }), box, ...buttons);
    });
    control.replaceChildren(...rows);
    if (settings.readOnly) return;
    const next = h('input', {
      class: 'to',
      placeholder: places.length ? 'Next place' : 'Where from',
      'aria-label': 'Add a place',
    });
    const add = () => {
      if (!next.value.trim()) return;
      this.change([...places, next.value.trim()]);
      // `change` has replaced all rows, including the box just typed into. The last row is the new
      // empty one, so the next place can be typed at once.
      control.querySelector<HTMLElement>('.routePlace:last-child > input')?.focus();
    };
    next.addEventListener('change', add);
    const button = { type: 'button', 'aria-label': 'Add the place', class: 'routeButton', onclick: add };
    control.append(h('div', { class: 'routePlace' }, h('span', {}), next, h('button', button, icon(mdiPlus))));
  }

  /** The separator cannot be part of a place. */
  private change(places: string[]): void {
    // A typed "A|B" becomes "A B"; otherwise it would be split into two places when the value is
    // shown again.
    this.places = places.map((place) => place.replaceAll(separator, ' ')).filter(Boolean);
    this.draw();
    this.commit();
  }
}
