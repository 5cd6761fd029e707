import { mdiArrowCollapseVertical, mdiArrowExpandVertical, mdiChevronDown, mdiChevronUp } from '@mdi/js';
import { h, icon, VeltoPopupPanel } from '../../kit/index.ts';
import type { VeltoGroupBox } from '../../widgets/index.ts';

const options = [
  { name: 'Expand All', picture: mdiArrowExpandVertical, opens: true, all: true },
  { name: 'Collapse All', picture: mdiArrowCollapseVertical, opens: false, all: true },
  { name: 'Expand', picture: mdiChevronDown, opens: true, all: false },
  { name: 'Collapse', picture: mdiChevronUp, opens: false, all: false },
];

/** Offers to open and close the group boxes of a page, all of them or the one at hand. */
export function offerPanelOptions(boxes: readonly VeltoGroupBox[], current: VeltoGroupBox, anchor: Element): void {
  const popup = new VeltoPopupPanel();
  const rows = options.map(({ name, picture, opens, all }) => {
    const concerned = (all ? boxes : [current]).filter(({ open }) => open !== opens);
    const run = () => {
      for (const box of concerned) box.open = opens;
      popup.hide();
    };
    const attributes = { type: 'button', id: `hpnlID_${name}`, class: 'optionLabel', disabled: !concerned.length };
    return h('button', { ...attributes, onclick: run }, icon(picture), name);
  });
  popup.setContent(h('div', { id: 'vPnlID' }, ...rows));
  popup.events.on('hide', () => popup.dispose());
  popup.showAt(anchor);
}
