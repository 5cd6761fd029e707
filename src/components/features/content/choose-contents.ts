import { plainAlert } from '../../../base/index.ts';
import type { ContentRecord, PageInfo } from '../../../contract/index.ts';
import { openOverlay } from '../../core/open-overlay.ts';
import type { ChosenContent } from './chooser.ts';

export type { ChosenContent };

/** Loads the code of the dialogs. If that fails, the user gets a message, and the result is null. */
const loadChooser = () =>
  import('./chooser.ts').catch(() => {
    plainAlert('The content library could not be loaded. Please check the network.');
    return null;
  });

/**
 * Lets the user choose documents of the content library with their pages, or a single document. `chosen` are ticked
 * from the start. Returns undefined if the user closes the library.
 */
export async function chooseContents({
  title = 'Content Library',
  chosen = [],
  isSingle = false,
}: { title?: string; chosen?: Pick<ChosenContent, 'docId' | 'pageInfo'>[]; isSingle?: boolean } = {}): Promise<
  ChosenContent[] | undefined
> {
  const chooser = await loadChooser();
  if (!chooser) return undefined;
  const settings = { title, size: 'page' as const, inputs: { chosen, isSingle } };
  return openOverlay<ChosenContent[]>(chooser.ContentChooserComponent, settings).closed;
}

/** Lets the user choose pages of a document. Returns undefined if he closes it without "Done". */
export const choosePages = async (
  content: Pick<ContentRecord, 'docId' | 'docName' | 'docPages'>,
  pageInfo?: PageInfo,
): Promise<PageInfo | undefined> => (await loadChooser())?.openPageChooser(content, pageInfo);
