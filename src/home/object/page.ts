import { VeltoConstants, VeltoGlobal, type AppScreen } from '../../base/index.ts';
import { hasNativeShell, nativeShell, openInAppBrowser } from '../../bridges/index.ts';
import type { MenuEntry } from '../../contract/index.ts';
import { h } from '../../kit/index.ts';
import { checkResponse, getHostUrl, RequestStopped } from '../../net/index.ts';
import { WallToWallPanel } from '../../widgets/index.ts';
import { stayHere } from './dispatcher.ts';
import './page.css';

/** Address of the page that an entry names; the empty text for a link that is none. */
export function pageAddress(link: string): string {
  const address = `${link}${link.includes('?') ? '&' : '?'}USER_ID=${encodeURIComponent(VeltoConstants.userId)}`;
  if (link.startsWith('/')) return getHostUrl() + address;
  return link.startsWith('http') ? address : '';
}

const documentTypes: [name: RegExp, type: string][] = [
  [/pdf/i, 'application/pdf'],
  [/xls|xsl/i, 'application/vnd.ms-excel'],
];

/**
 * Android's web view cannot show these documents: the device's own viewer gets them, as a file. The copy of an earlier
 * time serves where no answer comes, but nobody who is refused the document, nor another user.
 */
async function showDocument(address: string, fileName: string, type: string): Promise<void> {
  if (!hasNativeShell()) return void openInAppBrowser(address, '');
  const path = ['base/cache/downloads', ...[VeltoConstants.userId, fileName].map(encodeURIComponent)].join('/');
  const answer = await fetch(address, { credentials: 'include' }).catch(() => null);
  const content = await (answer ? answer.blob() : nativeShell.files.read(path));
  if (!content || answer?.ok === false) throw new Error(`${fileName} could not be downloaded.`);
  if (answer) {
    const text = content.type.startsWith('text/') ? await content.text() : '';
    if (!checkResponse({ status: answer.status, text })) throw new RequestStopped('errors');
    await nativeShell.files.write(path, content);
  }
  const folder = VeltoGlobal.getInstance().localFilesFolder.replace(/^file:\/\//, '');
  await nativeShell.exec('PdfViewer', 'showPdf', [folder + path, type]);
}

/** Shows a page of the suite, or of another server, inside the app. */
export class MVeltoEditor extends WallToWallPanel {
  constructor({ title, objName }: MenuEntry) {
    super(title);
    this.content.element.classList.add('page-content');
    this.addToContent(h('iframe', { class: 'htmlViewFrameStyle', title, src: pageAddress(objName) || null }));
  }
}

/** An entry of this type has the page's link in the place of an object's name. */
export async function openPage(entry: MenuEntry): Promise<AppScreen> {
  const { objName, title } = entry;
  const fileName = objName.slice(objName.lastIndexOf('/') + 1);
  const isAndroid = VeltoGlobal.getInstance().deviceOS === 'Android';
  const [, type] = (isAndroid && documentTypes.find(([name]) => name.test(fileName))) || [];
  if (!type) return new MVeltoEditor(entry);
  await showDocument(pageAddress(objName), fileName, type);
  return stayHere(title);
}
