import { h, Widget } from '../../kit/index.ts';
import { MapView, type MapContent } from '../../media/index.ts';
import './places.css';

/** A map that stands still in a form. A press on it opens a popup to choose on the map. */
export class MapFace extends Widget {
  private readonly map: MapView;

  constructor(title: string, open?: () => void) {
    super(h('div', { class: 'mapFace' }));
    this.map = new MapView({ title, isStill: true });
    this.element.append(this.map.element);
    const words = 'Choose on the map';
    const button = { type: 'button', 'aria-label': `${title}: ${words.toLowerCase()}`, onclick: open };
    if (open) this.element.append(h('button', button, h('span', {}, words)));
    this.onDispose(() => this.map.dispose());
  }

  draw(content: MapContent): void {
    this.element.classList.toggle('isMarked', content.pins.length > 0);
    this.map.draw(content);
  }
}
