import { messageOf, perSession, VeltoGlobal, writeTraceLog } from '../base/index.ts';
import {
  registerFeedPart,
  registerRecordAction,
  type FeedHost,
  type FeedPart,
  type RecordReference,
} from '../objects/index.ts';
import { tellFailure } from '../net/index.ts';
import { registerAttachmentUploader } from '../offline/uploader/index.ts';
import { mdiPaperclip } from '@mdi/js';
import { hostPlugins } from './core/surroundings.ts';
import { appSurroundings } from './host/surroundings.ts';

const waitingFiles = () => import('./host/waiting-files.ts');

/** Drops files whose transaction was never finished. */
async function tidyUp(): Promise<void> {
  try {
    const { listKept } = await import('../offline/index.ts');
    const kept = (await listKept()).flatMap(({ attachments }) => attachments);
    await (await waitingFiles()).dropForgotten(kept);
  } catch (error) {
    writeTraceLog(`Forgotten files stay: ${messageOf(error)}`);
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

/** Loads the document types of an object in advance, so that a new record shows them without a network. */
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
    await (await import('./host/index.ts')).openAttachmentsOf(record);
  } catch (error) {
    tellFailure(error);
  }
}

export function contribute(): void {
  hostPlugins(() => appSurroundings);
  registerAttachmentUploader({
    upload: async (cachingIds, _hostUrl, isAsked) => (await waitingFiles()).syncLocalIds(cachingIds, isAsked),
    uploadLoose: async (isAsked) => (await waitingFiles()).syncLoose(isAsked),
    listRefused: async () => (await waitingFiles()).listRefused(),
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
  registerFeedPart(async () => learnDocumentTypes);
  VeltoGlobal.getInstance().events.on('started', () => {
    void tidyUp();
    void offerToPages();
  });
}
