import { apply as addPopovers, isSupported as hasPopovers } from '@oddbird/popover-polyfill/fn';

/** The states and properties of ARIA that an element has as properties: `ariaLabel` is the attribute "aria-label". */
const ariaNames =
  `Atomic AutoComplete Busy Checked ColCount ColIndex ColSpan Current Description Disabled Expanded HasPopup Hidden
  Invalid KeyShortcuts Label Level Live Modal MultiLine MultiSelectable Orientation Placeholder PosInSet Pressed ReadOnly
  Required RoleDescription RowCount RowIndex RowSpan Selected SetSize Sort ValueMax ValueMin ValueNow ValueText`.split(
    /\s+/,
  );

function addAttributeProperty(name: string, attribute: string): void {
  if (name in Element.prototype) return;
  Object.defineProperty(Element.prototype, name, {
    configurable: true,
    enumerable: true,
    get(this: Element) {
      return this.getAttribute(attribute);
    },
    set(this: Element, value: string | null) {
      if (value === null) this.removeAttribute(attribute);
      else this.setAttribute(attribute, value);
    },
  });
}

/** Array functions that leave the array as it is. */
const arrayFunctions = {
  toReversed(this: unknown[]) {
    return [...this].reverse();
  },
  toSorted(this: unknown[], compare?: (one: unknown, other: unknown) => number) {
    return [...this].sort(compare);
  },
  toSpliced(this: unknown[], ...change: [start: number, deleteCount: number, ...items: unknown[]]) {
    const changed = [...this];
    changed.splice(...change);
    return changed;
  },
  with(this: unknown[], index: number, value: unknown) {
    const at = index < 0 ? this.length + index : index;
    if (at < 0 || at >= this.length) throw new RangeError(`There is no place ${index} in ${this.length}`);
    const changed = [...this];
    changed[at] = value;
    return changed;
  },
};

function checkVisibility(this: Element): boolean {
  return this.getClientRects().length > 0;
}

function addFunctions(prototype: object, functions: Record<string, unknown>): void {
  for (const [name, value] of Object.entries(functions))
    if (!(name in prototype)) Object.defineProperty(prototype, name, { configurable: true, writable: true, value });
}

/** Cuts a text into its characters. That is all for which packages use the browser's own class. */
class Segmenter {
  segment(input: string): { segment: string; index: number; input: string }[] {
    let index = 0;
    return Array.from(input, (segment) => {
      const part = { segment, index, input };
      index += segment.length;
      return part;
    });
  }
}

/** Adds the functions that the app uses and that the oldest supported browsers lack. */
export function addMissingFunctions(): void {
  if (!hasPopovers()) addPopovers();
  addFunctions(Intl, { Segmenter });
  addFunctions(Element.prototype, { checkVisibility });
  addFunctions(Array.prototype, arrayFunctions);
  addAttributeProperty('role', 'role');
  for (const name of ariaNames) addAttributeProperty(`aria${name}`, `aria-${name.toLowerCase()}`);
}
