/** A part of a page that shows a record and can be reviewed. */
export interface ReviewedPart {
  element: HTMLElement;
  objName: string;
  refSeries: string;
  refId: string;
}

/** The marking tools beside a reviewed part. */
export interface Review {
  /** The user has written a note that is not saved yet. */
  hasDraft(): boolean;
  /** Removes the tools. */
  end(): void;
}

let startReview: ((part: ReviewedPart) => Review) | null = null;

/** Registers the feature with which users mark passages and write notes to them. */
export function registerReview(start: (part: ReviewedPart) => Review): void {
  startReview = start;
}

/** Lets the user mark passages of an element that stands in the page. */
export const offerReview = (part: ReviewedPart): Review | undefined => startReview?.(part);
