import { VeltoConstants, VeltoGlobal, type AppScreen } from '../../base/index.ts';
import { hasNativeShell, nativeShell, openInAppBrowser } from '../../bridges/index.ts';
import type { MenuEntry } from '../../contract/index.ts';
import { askFile, isSuiteAddress, suiteAddress, SuiteFailure } from '../../net/index.ts';
import { createPageFrame, WallToWallPanel } from '../../widgets/index.ts';
import { getShownScreen } from './dispatcher.ts';
import './page.css';

/**
 * Address of the page that an entry links to; empty for an invalid link. Only addresses of the suite get the user's id.
 */
export function pageAddress(link: string): string {
  if (!/^(\/|https?:)/i.test(link)) return '';
  const address = suiteAddress(link);
  return isSuiteAddress(address) ? suiteAddress(link, { USER_ID: VeltoConstants.userId }) : address;
}

/** Types of documents, by a pattern for the file name. */
const documentTypes: [name: RegExp, type: string][] = [
  [/pdf/i, 'application/pdf'],
  [/xls|xsl/i, 'application/vnd.ms-excel'],
];

async function download(address: string): Promise<Blob> {
  if (isSuiteAddress(address)) return askFile({ servlet: address, quiet: true });
  const answer = await fetch(address, { credentials: 'omit' });
  if (!answer.ok) throw new Error(`The server has not answered (status ${answer.status}). Please try again.`);
  return answer.blob();
}

/**
 * Opens a document in the device's own viewer, because Android's web view cannot show it. If no answer comes, the same
 * user's earlier copy opens. A refused document does not open at all.
 */
async function showDocument(address: string, fileName: string, type: string): Promise<void> {
  if (!hasNativeShell()) return void openInAppBrowser(address, '');
  const path = ['base/cache/downloads', ...[VeltoConstants.userId, fileName].map(encodeURIComponent)].join('/');
  try {
    await nativeShell.files.write(path, await download(address));
  } catch (error) {
    const isUnanswered = error instanceof SuiteFailure && error.reason === 'network';
    if (!isUnanswered || !(await nativeShell.files.read(path))) throw error;
  }
  const folder = VeltoGlobal.getInstance().localFilesFolder.replace(/^file:\/\//, '');
  await nativeShell.exec('PdfViewer', 'showPdf', [folder + path, type]);
}

/** Shows a page of the suite, or of another server, inside the app. */
export class MVeltoEditor extends WallToWallPanel {
  constructor({ title, objName }: MenuEntry) {
    super(title);
    this.content.element.classList.add('page-content');
    this.addToContent(createPageFrame(pageAddress(objName), { class: 'htmlViewFrameStyle', title }));
  }
}

/** Opens the page or document of an entry, whose `objName` is a link. */
export async function openPage(entry: MenuEntry): Promise<AppScreen> {
  const { objName, title } = entry;
  const fileName = objName.slice(objName.lastIndexOf('/') + 1);
  const isAndroid = VeltoGlobal.getInstance().deviceOS === 'Android';
  const [, type] = (isAndroid && documentTypes.find(([name]) => name.test(fileName))) || [];
  if (!type) return new MVeltoEditor(entry);
  await showDocument(pageAddress(objName), fileName, type);
  return getShownScreen(title);
}
