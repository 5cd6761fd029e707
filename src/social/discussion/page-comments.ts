/*
 * Adapts the comments widget to the plugin interface of the suite's pages. The options gathered by
 * init must name a record before a UI is asked for, since a blank REF_ID throws. Add, edit and
 * view all lead to the same writable comments, which appear at once and load in the background.
 */
import { h, Panel, type Widget } from '../../kit/index.ts';
import { loadDrafts } from '../../offline/index.ts';
import type { DoneHandler, PageHandler, Plugin, PluginOptions } from '../../plugins/index.ts';
import { failureNote } from '../../widgets/index.ts';
import { CommentsPlugin } from './comments.ts';
import './discussion.css';

/** The plugin by which pages of the suite show the comments on a record or document. */
export class PageComments implements Plugin {
  private options: PluginOptions = {};
  private readonly root = new Panel(h('div'));

  init(options: PluginOptions): void {
    // Merges, so a second call replaces just the options it names and keeps the rest.
    this.options = { ...this.options, ...options };
  }

  getAddUI(): Widget {
    const { OBJ_NAME = '', REF_SERIES = '', REF_ID = '', COMMENTS_MAX_LEVELS = 1 } = this.options;
    this.root.clear();
    if (!REF_ID.trim()) throw new Error('Comments need a record.');
    const comments = this.root.add(
      new CommentsPlugin({
        objName: OBJ_NAME,
        refSeries: REF_SERIES,
        refId: REF_ID.trim(),
        maxLevels: COMMENTS_MAX_LEVELS,
      }),
    );
    comments.showBox();
    void this.load(comments);
    return this.root;
  }

  private async load(comments: CommentsPlugin): Promise<void> {
    try {
      // The plugin's own element is already on the page by now, so a failure must end in a note
      // instead of a rejection that nobody awaits.
      await comments.load(this.options.COMMENTS_INITIAL_LOAD ?? 5);
    } catch (error) {
      // The comments may have been disposed during the request, and then there is no place for a
      // note.
      if (comments.disposed) return;
      const again = () => {
        note.remove();
        void this.load(comments);
      };
      const note = failureNote('The comments could not be loaded.', error, again);
      comments.element.append(note);
    }
  }

  getEditUI(): Widget {
    return this.getAddUI();
  }
  getViewUI(): Widget {
    return this.getAddUI();
  }
  setOffline(): void {}
  addHandler(_handler: DoneHandler | PageHandler): void {}
  setPluginData(): void {}
  dispose(): void {
    this.root.dispose();
  }
}

export async function createPageComments(): Promise<PageComments> {
  await loadDrafts();
  return new PageComments();
}
