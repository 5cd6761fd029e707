/** What a page shows of a record, for those who review it. */
export interface ReviewedPart {
  element: HTMLElement;
  objName: string;
  refSeries: string;
  refId: string;
}

let addTags: ((part: ReviewedPart) => () => void) | null = null;

/** For the feature with which users mark passages and write notes to them. */
export function registerReview(add: (part: ReviewedPart) => () => void): void {
  addTags = add;
}

/** Lets the user mark passages of an element that stands in the page. Gives back what takes the tools away again. */
export const offerReview = (part: ReviewedPart): (() => void) => addTags?.(part) ?? (() => {});
