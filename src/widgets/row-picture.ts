import type { RowValues } from '../contract/index.ts';
import { h } from '../kit/index.ts';
import { suiteAddress } from '../net/index.ts';
import type { ObjDetails } from '../objects/index.ts';

/** Gives a function that draws the picture of a form's row; rows without a picture get none. */
export function compileRowPicture(details: ObjDetails, formNo: number): (values: RowValues) => HTMLElement[] {
  const { thumbImageCol = '', thumbAltCol = '', thumbObj = '' } = details.getForm(formNo) ?? {};
  return (values) => {
    const image = values[thumbImageCol];
    if (!image) return [];
    const parameters = { fldValue: image, object: thumbObj, objName: details.objName };
    const src = suiteAddress('CustomMenuImageServlet', parameters);
    return [h('img', { class: 'content-card-img', src, alt: values[thumbAltCol] ?? '', loading: 'lazy' })];
  };
}
