/*
 * Registers what the plugins add to the app: the uploader of attachments, two actions on records,
 * a part of the feed and the work after the start. `contribute` is the entry, and the other
 * functions run later, through what it registers. The larger modules are imported at their first
 * use, so registering doesn't load them. Failures of background work go to the trace log, while
 * failures of an action that the user chose are told to the user.
 */
import { messageOf, perSession, VeltoGlobal, writeTraceLog } from '../base/index.ts';
import {
  registerFeedPart,
  registerRecordAction,
  type FeedHost,
  type FeedPart,
  type RecordReference,
} from '../objects/index.ts';
import { BackgroundWork, tellFailure } from '../net/index.ts';
import { registerAttachmentUploader } from '../offline/uploader/index.ts';
import { mdiImageOutline, mdiPaperclip } from '@mdi/js';
import { hostPlugins } from './core/surroundings.ts';
import { appSurroundings } from './host/surroundings.ts';

const waitingFiles = () => import('./host/waiting-files.ts');

/** Drops files whose transaction was never finished. */
async function dropForgottenFiles(): Promise<void> {
  try {
    const { listUnfinishedFiles, listWaiting } = await import('../offline/index.ts');
    const waitingIds = (await listWaiting()).flatMap(({ attachments }) => attachments);
    // Reached only when both lists of ids are complete. If either can't be read, the error skips
    // this call and no file is dropped.
    await (await waitingFiles()).dropForgotten([...waitingIds, ...(await listUnfinishedFiles())]);
  } catch (error) {
    writeTraceLog(`Forgotten files stay: ${messageOf(error)}`);
  }
}

/** Adds the plugins to the window, for page scripts and components. */
async function offerToPages(): Promise<void> {
  try {
    (await import('./page/index.ts')).installNamespace();
  } catch (error) {
    writeTraceLog(`Page scripts have no plugins: ${messageOf(error)}`);
  }
}

const preloadedObjects = perSession(() => new Set<string>());

/** Loads the document types of an object when its list opens, so that a new record has them without a network. */
function preloadDocumentTypes({ objName, details, isOffline }: FeedHost): FeedPart {
  const { refSeries } = details.object ?? {};
  // These cases return before the object is marked, so a list that was opened offline tries again
  // when it is next opened.
  if (!refSeries || isOffline || preloadedObjects().has(objName) || VeltoGlobal.getInstance().isHostedMode()) return {};
  // Marked before loading begins, so that opening the list again meanwhile starts no second load.
  preloadedObjects().add(objName);
  // Nobody waits for this chain. The feed gets its empty part at once, and the `catch` at the end
  // keeps a failure from becoming an unhandled rejection.
  import('./documents/index.ts')
    .then(({ RecordDocuments }) => {
      const documents = new RecordDocuments({ OBJ_NAME: objName, REF_SERIES: refSeries });
      return new BackgroundWork().run(() => documents.load());
    })
    .catch((error) => writeTraceLog(`Documents of ${objName}: ${messageOf(error)}`));
  return {};
}

async function openAttachments(record: RecordReference): Promise<void> {
  try {
    // The import is inside the `try` too, so the user also hears of it when the module itself
    // can't be loaded.
    await (await import('./host/index.ts')).openAttachmentsOf(record);
  } catch (error) {
    tellFailure(error);
  }
}

async function openPicture(record: RecordReference): Promise<void> {
  try {
    await (await import('./host/record-picture.ts')).openRecordPicture(record);
  } catch (error) {
    tellFailure(error);
  }
}

export function contribute(): void {
  hostPlugins(() => appSurroundings);
  // The sync sends files after the transaction with which they wait. *Loose* files wait without one.
  registerAttachmentUploader({
    upload: async (cachingIds, _hostUrl, isAsked, recordKey) =>
      (await waitingFiles()).syncLocalIds(cachingIds, isAsked, recordKey),
    uploadLoose: async (isAsked) => (await waitingFiles()).syncLoose(isAsked),
    listRefused: async () => (await waitingFiles()).listRefused(),
    // `void` drops the result of the removal, but the inner `await` still makes the caller wait
    // for it and receive its error.
    remove: async (id) => void (await (await waitingFiles()).removeFile(id)),
    drop: async (cachingIds) => (await waitingFiles()).dropLocalIds(cachingIds),
  });
  registerRecordAction({
    id: 'attachments',
    title: 'Attachments',
    picture: mdiPaperclip,
    suits: ({ object }) => Boolean(object?.refSeries),
    run: (record) => void openAttachments(record),
  });
  registerRecordAction({
    id: 'picture',
    title: 'Picture',
    picture: mdiImageOutline,
    isFurther: true,
    // Asks for more than the attachments do: besides a `refSeries`, the details must allow "E".
    suits: (details) => Boolean(details.object?.refSeries) && details.may('E'),
    run: (record) => void openPicture(record),
  });
  // Hands over the function itself; it runs only when a feed calls it.
  registerFeedPart(async () => preloadDocumentTypes);
  VeltoGlobal.getInstance().events.on('started', () => {
    // Neither task is awaited. Each catches its own errors, so a failure of one doesn't hinder the
    // other.
    void dropForgottenFiles();
    void offerToPages();
  });
}
