import { debugLog, messageOf, parseDate, parseXml } from '../../base/index.ts';
import { h } from '../../kit/index.ts';
import { DevicePicker } from '../../widgets/index.ts';
import { Tooltip, WHMap } from '../warehouse/index.ts';
import { mapFunctions } from './maps.ts';

/** Whether a page may open an address. Web pages, phone numbers and mail addresses are allowed. */
const canOpen = (address: string) => /^(https?|tel|mailto):/i.test(address);

const linkSchemes: Record<string, string> = { mobile_no: 'tel:', email_addr: 'mailto:' };

/** Shows a value of the page as a link, in place of its box. Without a value, the box takes the link's place again. */
function linkField(container: HTMLElement, name: string, value: string): void {
  const box = container.querySelector('input');
  const current = box ?? container.firstElementChild;
  if (!current || (!value && box)) return;
  const attributes = { class: current.className, fieldid: current.getAttribute('fieldid') ?? '', id: current.id };
  current.replaceWith(
    value
      ? h('div', attributes, h('a', { href: linkSchemes[name]! + value }, value))
      : h('input', { ...attributes, required: true }),
  );
}

/** Number of characters before a field's own name in an id: the names of the form and of the row. */
const idPrefixLength = 20;

/**
 * Date patterns by the application's names for them, in which "mm" is the month. An unknown name stands for a date
 * without a time.
 */
const patternsByName: Record<string, string> = {
  'dd-mm-yy': 'dd-MM-yy',
  'dd-mm-yyyy': 'dd-MM-yyyy',
  'dd/MM/yy': 'dd/MM/yy',
  'MM/dd/yy': 'MM/dd/yy',
  'dd/MM/yy HH:mm:ss': 'dd/MM/yy HH:mm:ss',
  'yyyy-MM-dd HH:mm:ss': 'yyyy-MM-dd HH:mm:ss',
  'dd-mm-yyyy HH:mm:ss': 'dd-MM-yyyy HH:mm:ss',
  'dd-mm-yy HH:mm:ss': 'dd-MM-yy HH:mm:ss',
  'dd-MMM-yyyy HH:mm:ss': 'dd-MMM-yyyy HH:mm:ss',
};

function readDate(text: string, pattern: string): Date | null {
  try {
    return parseDate(text, pattern);
  } catch {
    return null;
  }
}

/** Functions for pages of the suite that draw fields themselves. The app's own editor uses the formats instead. */
export const formatFunctions = {
  ...mapFunctions,
  tarvex: { ...(window as { tarvex?: object }).tarvex, format: { WHMap, Tooltip } },

  OpenWebUrl(address: string): void {
    if (canOpen(address)) window.open(address, '_blank', 'noopener');
    else debugLog(`Exception in OpenWebUrl.... ${address} is not opened`);
  },

  /** Shows the phone number and the mail address of a page's form as links. */
  addAnchorTag(data: string): void {
    if (!data.trim()) return;
    try {
      const isDocument = data.startsWith("<?xml version='1.0' encoding='UTF-8'?>");
      const row = parseXml(isDocument ? data : `<Root>${data}</Root>`).querySelector('Detail1');
      for (const field of row?.children ?? []) {
        const name = field.id.slice(idPrefixLength);
        const container = name in linkSchemes && document.getElementById(name);
        if (container) linkField(container, name, field.textContent.trim());
      }
    } catch (error) {
      debugLog(`addAnchorTag: ${messageOf(error)}`);
    }
  },

  /** Opens the device's picker for a box of the page, which gets the date in the application's form. */
  getDateTimeField(boxId: string, format?: string): void {
    const box = document.getElementById(boxId) as HTMLInputElement | null;
    if (!box) return;
    const pattern = patternsByName[format ?? ''] ?? 'dd-MMM-yyyy';
    const picker = new DevicePicker({
      box,
      format: pattern,
      label: box.getAttribute('aria-label') ?? 'date',
      minuteStep: 5,
      readDate: () => readDate(box.value, pattern),
    });
    const { element } = picker;
    // A picker that was closed without a date may still be there.
    if (box.nextElementSibling?.matches('.devicePicker')) box.nextElementSibling.remove();
    const { offsetLeft: left, offsetTop: top, offsetWidth: width, offsetHeight: height } = box;
    Object.assign(element.style, { left: `${left}px`, top: `${top}px`, width: `${width}px`, height: `${height}px` });
    box.after(element);
    // On touch devices the picker stays over the box, where the next touch opens it.
    if (!picker.liesOverBox) element.addEventListener('blur', () => element.remove());
    picker.open();
  },
};
