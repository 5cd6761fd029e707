import type { ObjFormDetails, ObjectRecord } from '../contract/index.ts';

/** What the object model knows of an object. It stands above this floor and registers itself. */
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
