/**
 * Records that the user has tagged: `WEBQXTRIARequestHandlerServlet?ACTION=GET_TAGGED_ENTRIES` answers them as a JSON
 * list, the newest last.
 */
export interface TaggedEntry {
  OBJ_NAME: string;
  /** Key of the record. */
  REF_ID: string;
  /** Title of the object. */
  OBJ_TITLE: string;
  /** Describes the record to the user, by the name of its customer for instance. */
  DESCR: string;
  /** Names of its tags. */
  TAGS: string[];
}
export const taggedEntriesAction = 'GET_TAGGED_ENTRIES';

/** Throws when the text is no list. */
export function readTaggedEntries(text: string): TaggedEntry[] {
  const entries = JSON.parse(text) as Partial<TaggedEntry>[];
  if (!Array.isArray(entries)) throw new Error('no entries');
  return entries.map(({ OBJ_NAME = '', REF_ID = '', OBJ_TITLE = '', DESCR = '', TAGS = [] }) => ({
    OBJ_NAME,
    REF_ID,
    OBJ_TITLE,
    DESCR,
    TAGS,
  }));
}
