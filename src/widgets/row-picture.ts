import type { RowValues } from '../contract/index.ts';
import { h } from '../kit/index.ts';
import { suiteAddress } from '../net/index.ts';
import type { ObjDetails } from '../objects/index.ts';

/** Gets ready to draw the pictures of a form's rows, for forms that have some. */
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
