import { perSession } from '../base/index.ts';
import type { RowValues } from '../contract/index.ts';
import { h } from '../kit/index.ts';
import { suiteAddress } from '../net/index.ts';
import type { ObjDetails } from '../objects/index.ts';

const servlet = 'CustomMenuImageServlet';

/**
 * Time of the latest change of an object's pictures, by object name. It is part of their addresses, so that the browser
 * does not show its copies of older ones.
 */
const changeTimes = perSession(() => new Map<string, number>());

/**
 * Returns the address of a record's picture. `value` names the record, `object` is its object, and `objName` the object
 * whose form shows the picture.
 */
export function recordPictureAddress(value: string, object: string, objName = object): string {
  const changeTime = changeTimes().get(object || objName);
  const parameters = { fldValue: value, object, objName };
  return suiteAddress(servlet, changeTime ? { ...parameters, Reload: String(changeTime) } : parameters);
}

/** Loads the pictures of an object's records anew, wherever they show, after one of them has changed. */
export function reloadRecordPictures(objName: string): void {
  const changeTime = Date.now();
  changeTimes().set(objName, changeTime);
  for (const image of document.querySelectorAll<HTMLImageElement>(`img[src*="/${servlet}?"]`)) {
    const address = new URL(image.src);
    const { searchParams } = address;
    if ((searchParams.get('object') || searchParams.get('objName')) !== objName) continue;
    searchParams.set('Reload', String(changeTime));
    image.src = address.href;
  }
}

/** Returns a function that draws the picture of a form's row, or nothing for a row without a picture. */
export function compileRowPicture(details: ObjDetails, formNo: number): (values: RowValues) => HTMLElement[] {
  const { thumbImageCol = '', thumbAltCol = '', thumbObj = '' } = details.getForm(formNo) ?? {};
  return (values) => {
    const image = values[thumbImageCol];
    if (!image) return [];
    const src = recordPictureAddress(image, thumbObj, details.objName);
    const alt = values[thumbAltCol] ?? '';
    // Without a network there may be no picture. The row's title says enough then.
    const onerror = ({ target }: Event) => (target as Element).remove();
    return [h('img', { class: 'content-card-img', src, alt, loading: 'lazy', onerror })];
  };
}
