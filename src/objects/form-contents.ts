import type { Widget } from '../kit/index.ts';

/** Content that a feature shows in place of a form that has no rows and fields. */
export interface FormContent {
  objName: string;
  formNo: number;
  title: string;
  load(): Promise<() => Widget>;
}

const contents: FormContent[] = [];

/** Registers the content of a form, from a feature's `contribution.ts`. */
export const registerFormContent = (content: FormContent): void => void contents.push(content);

export const findFormContent = (objName: string, formNo: number, title = ''): FormContent | undefined =>
  contents.find((one) => one.objName === objName && one.formNo === formNo && one.title === title.trim());
