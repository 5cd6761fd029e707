import type { ObjFormDetails, ObjectRecord } from '../contract/index.ts';

/**
 * Details of an object that this floor needs: how many days may be entered ahead, and the templates for the titles of
 * rows. The object model, on a higher floor, registers the function that finds them.
 */
export interface ObjectDetails {
  object: Pick<ObjectRecord, 'daySpan'>;
  forms: Pick<ObjFormDetails, 'no' | 'dispMetadata'>[];
}

let find: (objName: string) => ObjectDetails | null | undefined = () => null;

export function registerObjectDetails(finder: typeof find): void {
  find = finder;
}

export const findObject = (objName: string) => find(objName);

export const findForm = (objName: string, formNo: number) =>
  findObject(objName)?.forms.find(({ no }) => Number(no) === formNo);
