import { mdiCommentTextOutline, mdiShareVariant } from '@mdi/js';
import { defineScreen, exportToWindow, messageOf, VeltoConstants, VeltoGlobal, writeTraceLog } from '../base/index.ts';
import { tellFailure } from '../net/index.ts';
import { registerRecordAction, registerReview, type Review, type ReviewedPart } from '../objects/index.ts';
import type { HTMLTagger } from './annotations/index.ts';

/** Adds the plugins for sharing and comments to those for page scripts and components. */
async function offerToPages(): Promise<void> {
  try {
    const { PagePlugin } = await import('../plugins/page/index.ts');
    const page = window as { veltoplugin?: { plugins?: Record<string, unknown> } };
    class SharePlugin extends PagePlugin<import('./share/index.ts').VeltoSharePlugin> {
      constructor() {
        super(async () => new (await import('./share/index.ts')).VeltoSharePlugin());
      }
    }
    class CommentsPlugin extends PagePlugin<import('./discussion/page-comments.ts').PageComments> {
      constructor() {
        super(async () => new (await import('./discussion/page-comments.ts')).PageComments());
      }
    }
    const namespace = (page.veltoplugin ??= {});
    namespace.plugins = { ...namespace.plugins, SharePlugin, CommentsPlugin };
  } catch (error) {
    writeTraceLog(`Pages have no comments and shares: ${messageOf(error)}`);
  }
}

const annotations = () => import('./annotations/index.ts');

/** Lets the user mark the text of a part. It needs a record's id, because the marks would show everywhere otherwise. */
function addTags(part: ReviewedPart): Review {
  let isOver = false;
  let tagger: HTMLTagger | undefined;
  if (part.refId.trim())
    annotations().then(
      ({ HTMLTagger }) => {
        if (!isOver && part.element.isConnected) tagger = new HTMLTagger(part);
      },
      (error) => writeTraceLog(`Nothing can be marked: ${messageOf(error)}`),
    );
  return {
    hasDraft: () => tagger?.hasDraft ?? false,
    end() {
      isOver = true;
      tagger?.destroy();
    },
  };
}

/** Functions for page scripts. */
const pageFunctions = {
  addTaggingOption: (element: HTMLElement | null, objName = '', refId = '', refSeries = '') =>
    void (element && addTags({ element, objName, refId, refSeries })),
  saveAnnotationDataJsonObjectString: (text: string) =>
    void annotations().then((marks) => marks.saveAnnotationDataJsonObjectString(text), tellFailure),
};

export function contribute(): void {
  exportToWindow(pageFunctions);
  registerReview(addTags);
  defineScreen('social', () => import('./home/index.ts').then(({ openSocial }) => openSocial));
  const notifications = () => import('./notifications/index.ts');
  defineScreen('notificationLog', () => notifications().then(({ openLog }) => openLog));
  defineScreen('notifications', () => notifications().then(({ openSentMessages }) => openSentMessages));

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
    suits: () => !VeltoConstants.featuresStr.split('~').includes('S:NO'),
    run: (record) =>
      void import('./share/index.ts')
        .then(({ shareRecord }) => shareRecord(record))
        .catch((error) => tellFailure(error)),
  });
  VeltoGlobal.getInstance().events.on('started', () => void offerToPages());
}
