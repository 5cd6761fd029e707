import { parseXml, xmlElement } from '../base/index.ts';

/**
 * Processes take longer than a request may: month-end, or the posting of a whole warehouse. Their editor works as every
 * other one, but its finish only starts them. Both requests go to `WebQXTProcessServlet`:
 *
 * - POST `ACTION=start_process` has the parameters of a finish (`editors.ts`), a `START_ID` for each press of the
 *   button, and `CONFIRMED=Y` once the user has agreed to the server's warning. A second request with the same id
 *   starts nothing: it gets the state of the process.
 * - GET `ACTION=process_result` with `OBJ_NAME`, `EDITOR_ID` and the `START_ID` gives the state of the process.
 *
 * Both answer `<Process state="running"/>`, `<Process state="warning">Nobody can post in this month
 * afterwards.</Process>`, `<Process state="none"/>` for one that was never started, or how it has ended. The end is
 * also pushed, as a message of type SUMMARY: the editor's id, "~" and the saved data or the errors, as a finish answers
 * them. All that stands behind the first "~" is data.
 */
export const processServlet = 'WebQXTProcessServlet';

export type ProcessState =
  | { state: 'running' | 'none' }
  | { state: 'warning'; question: string }
  /** The editor's id is empty if the answer holds only the data. */
  | { state: 'ended'; editorId: string; dataXml: string };

export const writeProcessState = (state: 'running' | 'none'): string => xmlElement('Process', { state });
export const writeProcessWarning = (question: string): string => xmlElement('Process', { state: 'warning' }, question);
export const writeProcessEnd = (editorId: string, dataXml: string): string => `${editorId}~${dataXml}`;

const incomplete = 'The server has sent only a part of its answer.';

function readStateElement(text: string): ProcessState {
  let element: Element;
  try {
    element = parseXml(text).documentElement;
  } catch {
    throw new Error(incomplete);
  }
  if (element.tagName !== 'Process') return { state: 'ended', editorId: '', dataXml: text };
  const state = element.getAttribute('state');
  if (state === 'warning') return { state, question: element.textContent?.trim() ?? '' };
  return { state: state === 'none' ? 'none' : 'running' };
}

/** Reads the state of a process. Throws when the answer is incomplete. */
export function readProcessState(text: string): ProcessState {
  if (/^[\s\ufeff]*</.test(text)) return readStateElement(text);
  const at = text.indexOf('~');
  if (at < 0) throw new Error(incomplete);
  return { state: 'ended', editorId: text.slice(0, at).trim(), dataXml: text.slice(at + 1) };
}
