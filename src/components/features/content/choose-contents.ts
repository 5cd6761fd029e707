import type { ContentRecord, PageInfo } from '../../../contract/index.ts';
import { openOverlay } from '../../core/open-overlay.ts';
import type { ChosenContent } from './chooser.ts';

export type { ChosenContent };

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
  const { ContentChooserComponent } = await import('./chooser.ts');
  return openOverlay<ChosenContent[]>(ContentChooserComponent, { title, size: 'page', inputs: { chosen, isSingle } })
    .closed;
}

/** Lets the user choose pages of a document. Returns undefined if he closes it without "Done". */
export const choosePages = async (
  content: Pick<ContentRecord, 'docId' | 'docName' | 'docPages'>,
  pageInfo?: PageInfo,
): Promise<PageInfo | undefined> => (await import('./chooser.ts')).openPageChooser(content, pageInfo);
