import { messageOf, writeLog } from '../../base/index.ts';
import { h, Widget } from '../../kit/index.ts';
import type { FormatView } from '../../widgets/index.ts';
import { WHMap, type LocationNode } from './map.ts';
import './warehouse.css';

export { WHMap } from './map.ts';
export { Tooltip } from './tooltip.ts';

/** A field's value as JSON: the size of the warehouse, and the places that its picker goes to, one after the other. */
interface Warehouse {
  ROWS?: number;
  COLS?: number;
  LOCATION_INFO?: Record<string, LocationNode>;
}

/** Draws the warehouse that the text describes; null if it describes none. */
export function loadWHMap(container: HTMLElement, value: string): WHMap | null {
  const { ROWS = 0, COLS = 0, LOCATION_INFO = {} } = value.trim() ? (JSON.parse(value) as Warehouse) : {};
  if (!ROWS || !COLS) return null;
  const cellSize = 30;
  const map = new WHMap(container, cellSize, cellSize, Number(ROWS), Number(COLS));
  map.init();
  for (const node of Object.values(LOCATION_INFO)) map.drawWHMapNode(node);
  return map;
}

/** A field that shows the way through a warehouse. Nothing can be entered in it. */
export class WarehouseField extends Widget implements FormatView {
  private map: WHMap | null = null;

  constructor() {
    super(h('div', { class: 'warehouseField wideFormat' }));
    this.onDispose(() => this.map?.hideToolTip());
  }

  show(value: string): void {
    this.map?.hideToolTip();
    try {
      this.map = loadWHMap(this.element, value);
      if (!this.map) this.element.replaceChildren(h('p', {}, 'There is no way to show.'));
    } catch (error) {
      writeLog(`Exception in loadWHMap() [${messageOf(error)}]`);
      if (!this.element.childElementCount) this.element.append(h('p', { role: 'status' }, 'This map cannot be read.'));
    }
  }
}
