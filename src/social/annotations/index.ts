import { debugLog, messageOf } from '../../base/index.ts';
import { documentServlet } from '../../contract/index.ts';
import { askForChange, tellFailure } from '../../net/index.ts';

// `HTMLTagger` lets the user mark passages of a text and write notes to them. Its callers first load the unsaved notes.
export { loadDrafts } from '../../offline/index.ts';
export { HTMLTagger } from './tagger.ts';

/** Saves the marks of the document viewer, which draws its marks itself: `{"DOC_ID": "D5", "ANNOTATION_DATA": …}`. */
export async function saveAnnotationDataJsonObjectString(text: string): Promise<void> {
  try {
    const saved = JSON.parse(text) as { DOC_ID?: unknown; ANNOTATION_DATA?: unknown } | null;
    if (!saved || typeof saved !== 'object' || Array.isArray(saved))
      throw new Error('No Annotation json object Found. ');
    const { DOC_ID, ANNOTATION_DATA = null } = saved;
    if (typeof DOC_ID !== 'string' || !DOC_ID) throw new Error('The marks name no document.');
    const parameters = { ACTION: 'STORE_ANNOT_DATA', ANNOT_DATA: JSON.stringify(ANNOTATION_DATA), DOC_ID };
    await askForChange({ servlet: documentServlet, parameters, quiet: true }, 'repeat');
    debugLog(`[saveAnnotationDataJsonObjectString] stored annotation records.[ ${DOC_ID} ]`);
  } catch (error) {
    debugLog(`[saveAnnotationDataJsonObjectString] Failed to store annotation records.[ ${messageOf(error)} ]`);
    tellFailure(error, 'The marks are not saved. ');
  }
}
