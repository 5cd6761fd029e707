import { h, Widget } from '../../kit/index.ts';
import { MapView, type MapContent } from '../../media/index.ts';
import './places.css';

/** A map in a form that only shows a value. A press on it opens a popup, where the user chooses on a larger map. */
export class MapFace extends Widget {
  private readonly map: MapView;

  constructor(title: string, open?: () => void) {
    super(h('div', { class: 'mapFace' }));
    this.map = new MapView({ title, isStill: true });
    this.element.append(this.map.element);
    const hint = 'Choose on the map';
    const button = { type: 'button', 'aria-label': `${title}: ${hint.toLowerCase()}`, onclick: open };
    if (open) this.element.append(h('button', button, h('span', {}, hint)));
    this.onDispose(() => this.map.dispose());
  }

  draw(content: MapContent): void {
    this.element.classList.toggle('isMarked', content.pins.length > 0);
    this.map.draw(content);
  }
}
