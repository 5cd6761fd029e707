import { mdiArrowCollapseVertical, mdiArrowExpandVertical, mdiChevronDown, mdiChevronUp } from '@mdi/js';
import { offerOptions, type VeltoGroupBox } from '../../widgets/index.ts';

const options = [
  { name: 'Expand All', picture: mdiArrowExpandVertical, opens: true, all: true },
  { name: 'Collapse All', picture: mdiArrowCollapseVertical, opens: false, all: true },
  { name: 'Expand', picture: mdiChevronDown, opens: true, all: false },
  { name: 'Collapse', picture: mdiChevronUp, opens: false, all: false },
];

/** Offers to open and close the group boxes of a page, all of them or the one at hand. */
export function offerPanelOptions(boxes: readonly VeltoGroupBox[], current: VeltoGroupBox, anchor: Element): void {
  const choices = options.map(({ name, picture, opens, all }) => {
    const concerned = (all ? boxes : [current]).filter(({ open }) => open !== opens);
    const run = () => concerned.forEach((box) => (box.open = opens));
    return { title: name, id: `hpnlID_${name}`, picture, isDisabled: !concerned.length, run };
  });
  offerOptions(anchor, choices).list.element.id = 'vPnlID';
}
