/** A part of a page that shows a record and can be reviewed. */
export interface ReviewedPart {
  element: HTMLElement;
  objName: string;
  refSeries: string;
  refId: string;
}

/** The tools beside such a part. */
export interface Review {
  /** The user has written a note that is not saved yet. */
  hasDraft(): boolean;
  /** Takes the tools away again. */
  end(): void;
}

let addTags: ((part: ReviewedPart) => Review) | null = null;

/** Registers the feature with which users mark passages and write notes to them. */
export function registerReview(add: (part: ReviewedPart) => Review): void {
  addTags = add;
}

/** Lets the user mark passages of an element that stands in the page. */
export const offerReview = (part: ReviewedPart): Review | undefined => addTags?.(part);
