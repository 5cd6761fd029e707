import { actAsButton, h } from '../../kit/index.ts';
import { chartColour } from '../charts/index.ts';
import './country-map.css';

interface Country {
  viewBox: string;
  locations: { name: string; path: string }[];
}

export interface MapDrawing {
  /** Title of the map. Screen readers hear it before the values. */
  title: string;
  /** Values by the names of the states, which may be older ones. Values of unknown names are listed under the map. */
  values: Map<string, number>;
  format?: (value: number) => string;
  /** Called with the state's name as `values` has it. */
  onSelect?: (state: string) => void;
}

/** Names on the map, by other names of the same states. All are in the form that `keyOf` returns. */
const otherNames: Record<string, string> = {
  orissa: 'odisha',
  uttaranchal: 'uttarakhand',
  pondicherry: 'puducherry',
  newdelhi: 'delhi',
  jk: 'jammukashmir',
  chattisgarh: 'chhattisgarh',
};
/** Returns a name as it is compared, without differences in writing: "jammukashmir" for "J & K" and "J-K". */
function keyOf(name: string): string {
  const letters = name.toLowerCase().replace(/\b(and|of|islands?|nct)\b|[^a-z]/g, '');
  return otherNames[letters] ?? letters;
}

const svg = <Tag extends keyof SVGElementTagNameMap>(tag: Tag, attributes: Record<string, string>) => {
  const element = document.createElementNS('http://www.w3.org/2000/svg', tag);
  for (const [name, value] of Object.entries(attributes)) element.setAttribute(name, value);
  return element;
};

/**
 * A map of India's states, whose colour is stronger for higher values. The outlines load with the first drawing. They
 * are Victor Cazanave's (CC BY 4.0).
 */
export class CountryMap {
  private readonly picture = svg('svg', { class: 'country-map', role: 'group' });
  private readonly note = h('p', { class: 'country-map-note', 'aria-live': 'polite' });

  private readonly unmatchedNote = h('p', { class: 'country-map-note' });

  constructor(container: HTMLElement) {
    container.replaceChildren(h('div', { class: 'country-map-sheet' }, this.picture, this.note, this.unmatchedNote));
  }

  async draw({ title, values, format = String, onSelect }: MapDrawing): Promise<void> {
    const country = (await import('@svg-maps/india')).default as Country;
    const unmatched = new Map(values);
    const [least, most] = [Math.min(...values.values()), Math.max(...values.values())];
    const strengthOf = (value: number) => Math.round(20 + (80 * (value - least)) / (most - least || 1));
    const states = country.locations.map(({ name, path }) => {
      const givenName = [...unmatched.keys()].find((other) => keyOf(other) === keyOf(name));
      const state = svg('path', { d: path, fill: '#e3e7ec', stroke: '#fff' });
      if (givenName === undefined) return state;
      const value = unmatched.get(givenName)!;
      unmatched.delete(givenName);
      const words = `${name}: ${format(value)}`;
      state.setAttribute('fill', chartColour(0));
      state.setAttribute('fill-opacity', `${strengthOf(value)}%`);
      state.setAttribute('aria-label', words);
      actAsButton(state);
      const press = () => {
        this.note.textContent = words;
        onSelect?.(givenName);
      };
      state.addEventListener('click', press);
      state.addEventListener('focus', () => (this.note.textContent = words));
      return state;
    });
    this.picture.setAttribute('viewBox', country.viewBox);
    this.picture.setAttribute('aria-label', title);
    this.picture.replaceChildren(...states);
    this.note.textContent = '';
    const words = [...unmatched].map(([name, value]) => `${name || 'No state'}: ${format(value)}`);
    this.unmatchedNote.textContent = words.length ? `Not on the map: ${words.join(', ')}` : '';
  }

  /** Returns a picture of the map on white ground. */
  async toPng(): Promise<Blob | null> {
    const { width, height } = this.picture.viewBox.baseVal;
    if (!width) return null;
    const copy = this.picture.cloneNode(true) as SVGSVGElement;
    for (const [name, value] of Object.entries({ width, height })) copy.setAttribute(name, String(value));
    const image = new Image();
    image.src = `data:image/svg+xml,${encodeURIComponent(new XMLSerializer().serializeToString(copy))}`;
    await image.decode();
    const canvas = h('canvas', { width, height });
    const context = canvas.getContext('2d')!;
    context.fillStyle = '#fff';
    context.fillRect(0, 0, width, height);
    context.drawImage(image, 0, 0);
    return new Promise((done) => canvas.toBlob(done, 'image/png'));
  }
}
