import { cdata } from '../base/index.ts';
import type { MenuEntry } from '../contract/index.ts';

/** Reloads pictures of home pages that the user has changed: those whose address contains the reference. */
export function refreshCustomMenuImages(referenceId: string): void {
  for (const image of document.querySelectorAll<HTMLImageElement>('img.feedIcon.homePageFeedIcon')) {
    const [address = ''] = image.src.split('&Reload=');
    if (address.includes(referenceId)) image.src = `${address}&Reload=${Math.floor(Math.random() * 1_000_000)}`;
  }
}

/** Writes a menu entry in the form that the suite's action scripts read; empty without an entry. */
export function menuDatajson(entry: MenuEntry | null): string {
  if (!entry) return '';
  const { title, objName, id, objType, lineNo } = entry;
  const values = { BUTTON_NAME: title, OBJ_NAME: objName, MENU: id, OBJ_TYPE: objType, LINE_NO: lineNo };
  const elements = Object.entries(values).map(([name, value]) => `<${name}>${cdata(value)}</${name}>`);
  return JSON.stringify({ XMLData: { actions: [`<ROOT>${elements.join('')}</ROOT>`] } });
}
