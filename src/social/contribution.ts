import { mdiCommentTextOutline, mdiShareVariant } from '@mdi/js';
import { defineScreen, exportToWindow, messageOf, VeltoConstants, VeltoGlobal, writeTraceLog } from '../base/index.ts';
import { tellFailure } from '../net/index.ts';
import { registerRecordAction, registerReview, type Review, type ReviewedPart } from '../objects/index.ts';
import type { HTMLTagger } from './annotations/index.ts';

/** Adds the plugins for sharing and comments to those that page scripts and components can use. */
async function exportPlugins(): Promise<void> {
  try {
    const { PagePlugin } = await import('../plugins/page/index.ts');
    const page = window as { veltoplugin?: { plugins?: Record<string, unknown> } };
    class SharePlugin extends PagePlugin<import('./share/index.ts').VeltoSharePlugin> {
      constructor() {
        super(async () => (await import('./share/index.ts')).createSharePlugin());
      }
    }
    class CommentsPlugin extends PagePlugin<import('./discussion/page-comments.ts').PageComments> {
      constructor() {
        super(async () => (await import('./discussion/page-comments.ts')).createPageComments());
      }
    }
    const namespace = (page.veltoplugin ??= {});
    namespace.plugins = { ...namespace.plugins, SharePlugin, CommentsPlugin };
  } catch (error) {
    writeTraceLog(`Pages have no comments and shares: ${messageOf(error)}`);
  }
}

const loadAnnotations = () => import('./annotations/index.ts');

/**
 * Lets the user mark the text of a part, and write notes to it. Without a record's id, nothing can be marked, because
 * the marks would show at all records.
 */
function createReview(part: ReviewedPart): Review {
  let hasEnded = false;
  let tagger: HTMLTagger | undefined;
  if (part.refId.trim())
    loadAnnotations().then(
      async ({ HTMLTagger, loadDrafts }) => {
        await loadDrafts();
        if (!hasEnded && part.element.isConnected) tagger = new HTMLTagger(part);
      },
      (error) => writeTraceLog(`Nothing can be marked: ${messageOf(error)}`),
    );
  return {
    hasDraft: () => tagger?.hasDraft ?? false,
    end() {
      hasEnded = true;
      tagger?.destroy();
    },
  };
}

/** Functions for page scripts. */
const pageFunctions = {
  addTaggingOption: (element: HTMLElement | null, objName = '', refId = '', refSeries = '') =>
    void (element && createReview({ element, objName, refId, refSeries })),
  saveAnnotationDataJsonObjectString: (text: string) =>
    void loadAnnotations().then((marks) => marks.saveAnnotationDataJsonObjectString(text), tellFailure),
};

export function contribute(): void {
  exportToWindow(pageFunctions);
  registerReview(createReview);
  defineScreen('social', () => import('./home/index.ts').then(({ openSocial }) => openSocial));
  const loadNotifications = () => import('./notifications/index.ts');
  defineScreen('notificationLog', () => loadNotifications().then(({ openLog }) => openLog));
  defineScreen('notifications', () => loadNotifications().then(({ openSentMessages }) => openSentMessages));

  registerRecordAction({
    id: 'comments',
    title: 'Comments',
    picture: mdiCommentTextOutline,
    isFurther: true,
    suits: ({ object }) => Boolean(object?.refSeries),
    run: (record) =>
      void import('./discussion/record-comments.ts')
        .then(({ openRecordComments }) => openRecordComments(record))
        .catch((error) => tellFailure(error)),
  });
  registerRecordAction({
    id: 'share',
    title: 'Share',
    picture: mdiShareVariant,
    isFurther: true,
    // "S:NO" takes groups, circles and sharing away from a user.
    suits: () => !VeltoConstants.featuresStr.split('~').includes('S:NO'),
    run: (record) =>
      void import('./share/index.ts')
        .then(({ shareRecord }) => shareRecord(record))
        .catch((error) => tellFailure(error)),
  });
  VeltoGlobal.getInstance().events.on('started', () => void exportPlugins());
}
