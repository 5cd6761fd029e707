import { messageOf, perSession, VeltoGlobal, writeTraceLog } from '../base/index.ts';
import {
  registerFeedPart,
  registerRecordAction,
  type FeedHost,
  type FeedPart,
  type RecordReference,
} from '../objects/index.ts';
import { tellFailure } from '../net/index.ts';
import { looseAttachmentsKey, registerAttachmentUploader } from '../offline/uploader/index.ts';
import { mdiPaperclip } from '@mdi/js';
import { appSurroundings } from './app-surroundings.ts';
import { setSurroundings } from './core/surroundings.ts';

const sending = () => import('./core/send.ts');

/** Files that were added to saved records without a network. They wait for no transaction. */
async function sendWaiting(): Promise<void> {
  if (!VeltoGlobal.getInstance().isSignedIn() || appSurroundings.isOffline()) return;
  try {
    const { listKept, syncAttachment, whileSending } = await import('../offline/index.ts');
    // Each page of the app hears that the network is back.
    await whileSending(new AbortController().signal, async () => {
      await syncAttachment(looseAttachmentsKey(), { hideProgress: true });
    });
    const kept = (await listKept()).flatMap(({ attachments }) => attachments);
    await (await sending()).dropForgotten(kept);
  } catch (error) {
    writeTraceLog(`Files still wait: ${messageOf(error)}`);
  }
}

/** Page scripts and components find the plugins on the window once a user is at work. */
async function offerToPages(): Promise<void> {
  try {
    (await import('./page/index.ts')).installNamespace();
  } catch (error) {
    writeTraceLog(`Page scripts have no plugins: ${messageOf(error)}`);
  }
}

const known = perSession(() => new Set<string>());

/** Without a network the user still hears which documents a new record needs and takes. */
function learnDocumentTypes({ objName, details, isOffline }: FeedHost): FeedPart {
  const { refSeries } = details.object ?? {};
  if (!refSeries || isOffline || known().has(objName) || VeltoGlobal.getInstance().isHostedMode()) return {};
  known().add(objName);
  import('./documents/index.ts')
    .then(({ RecordDocuments }) => new RecordDocuments({ OBJ_NAME: objName, REF_SERIES: refSeries }).load())
    .catch((error) => writeTraceLog(`Documents of ${objName}: ${messageOf(error)}`));
  return {};
}

async function openAttachments(record: RecordReference): Promise<void> {
  try {
    await (await import('./attachments/index.ts')).openAttachmentsOf(record);
  } catch (error) {
    tellFailure(error);
  }
}

export function contribute(): void {
  setSurroundings(appSurroundings);
  registerAttachmentUploader(
    async (cachingIds) => (await sending()).syncLocalIds(cachingIds),
    async (cachingIds) => (await sending()).dropLocalIds(cachingIds),
  );
  registerRecordAction({
    id: 'attachments',
    title: 'Attachments',
    picture: mdiPaperclip,
    suits: ({ object }) => Boolean(object?.refSeries),
    run: (record) => void openAttachments(record),
  });
  registerFeedPart(async () => learnDocumentTypes);
  VeltoGlobal.getInstance().events.on('started', () => {
    void sendWaiting();
    void offerToPages();
  });
  window.addEventListener('online', () => void sendWaiting());
}
