import { VeltoConstants, VeltoGlobal, type AppScreen } from '../../base/index.ts';
import { hasNativeShell, nativeShell, openInAppBrowser } from '../../bridges/index.ts';
import type { MenuEntry } from '../../contract/index.ts';
import { h } from '../../kit/index.ts';
import { getHostUrl } from '../../net/index.ts';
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

/** Android's web view cannot show these documents: the device's own viewer gets them, as a file. */
async function showDocument(address: string, fileName: string, type: string): Promise<void> {
  if (!hasNativeShell()) return void openInAppBrowser(address, '');
  const path = `base/cache/downloads/${encodeURIComponent(fileName)}`;
  const answer = await fetch(address, { credentials: 'include' }).catch(() => null);
  if (answer?.ok) await nativeShell.files.write(path, await answer.blob());
  else if (!(await nativeShell.files.read(path))) throw new Error(`${fileName} could not be downloaded.`);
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
