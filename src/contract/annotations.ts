/**
 * Words that users have marked on the page of a record, each mark with a note. `HTMLTaggingStorageEndPoint` keeps them,
 * by the record's series (`rs`) and id (`ri`) and the element's name (`ei`) in the address:
 *
 * - GET answers `{ rows: TextMark[] }`;
 * - POST takes a `TextMark` as its body and answers with it. A mark with a known id replaces the earlier one;
 * - DELETE with `id` in the address answers "Success".
 *
 * Settled: a mark without a record is refused, as it would show everywhere. Only its author changes or deletes a mark.
 * The marks in a viewed document, whose viewer draws them itself, go to the document servlet: `STORE_ANNOT_DATA` with
 * `DOC_ID` and `ANNOT_DATA`, in the body.
 */
export const taggingServlet = 'HTMLTaggingStorageEndPoint';

export interface TextMark {
  id: string;
  /**
   * The marked words, and their position in the element's text. If the text has changed, the app looks for the words.
   */
  quote: string;
  start: number;
  end: number;
  /**
   * The text just before and after the words. It distinguishes them from equal words elsewhere. Older marks lack it.
   */
  before?: string;
  after?: string;
  note: string;
  userId: string;
  userName: string;
  OBJ_NAME: string;
  REF_SER: string;
  REF_ID: string;
  ELEMENT_ID: string;
}
