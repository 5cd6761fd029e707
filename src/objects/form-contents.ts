import type { Widget } from '../kit/index.ts';

/** What a feature shows in place of the rows and fields of one form, which has none. */
export interface FormContent {
  objName: string;
  formNo: number;
  title: string;
  load(): Promise<() => Widget>;
}

const contents: FormContent[] = [];

/** For a feature's `contribution.ts`. */
export const registerFormContent = (content: FormContent): void => void contents.push(content);

export const findFormContent = (objName: string, formNo: number, title = ''): FormContent | undefined =>
  contents.find((one) => one.objName === objName && one.formNo === formNo && one.title === title.trim());
