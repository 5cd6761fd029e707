/*
 * Builds the menu from a table in which each entry gives the state that boxes should get and
 * whether it concerns the whole page. The boxes that an entry would change are picked when the
 * menu is offered, not when it is chosen.
 */
import { mdiArrowCollapseVertical, mdiArrowExpandVertical, mdiChevronDown, mdiChevronUp } from '@mdi/js';
import { offerOptions, type VeltoGroupBox } from '../../widgets/index.ts';

const options = [
  { name: 'Expand All', picture: mdiArrowExpandVertical, opens: true, all: true },
  { name: 'Collapse All', picture: mdiArrowCollapseVertical, opens: false, all: true },
  { name: 'Expand', picture: mdiChevronDown, opens: true, all: false },
  { name: 'Collapse', picture: mdiChevronUp, opens: false, all: false },
];

/** Shows a menu that opens and closes all group boxes of a page, or the current one. */
export function offerPanelOptions(boxes: readonly VeltoGroupBox[], current: VeltoGroupBox, anchor: Element): void {
  const choices = options.map(({ name, picture, opens, all }) => {
    // Of three boxes with one open, Expand All takes the two closed ones. An entry that would
    // change nothing is disabled.
    const affected = (all ? boxes : [current]).filter(({ open }) => open !== opens);
    const run = () => affected.forEach((box) => (box.open = opens));
    return { title: name, id: `hpnlID_${name}`, picture, isDisabled: !affected.length, run };
  });
  offerOptions(anchor, choices).list.element.id = 'vPnlID';
}
