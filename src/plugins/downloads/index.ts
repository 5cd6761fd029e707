import { parseXml, plainAlert, VeltoGlobal } from '../../base/index.ts';
import { deviceFolders, DeviceFileUtil, hasNativeShell } from '../../bridges/index.ts';
import { h, Widget } from '../../kit/index.ts';
import { ContentPlugin } from '../documents/index.ts';

export { copyToDevice, findDeviceCopy } from './device-copy.ts';

/** Shows the progress of a download in the background. */
export class DownloadInfoPanel extends Widget {
  private static instance: DownloadInfoPanel | undefined;
  static getInstance(): DownloadInfoPanel {
    return (this.instance ??= new DownloadInfoPanel());
  }

  downloading = false;
  private readonly text = h('span', { class: 'downloadInfoLabel', role: 'status' });
  private readonly bar = h('progress', { class: 'downloadProBar', max: 100, value: 0, 'aria-label': 'Downloaded' });
  private readonly barContainer = h('div', { class: 'proBarContainer', hidden: true }, this.bar);
  private readonly picture = h('button', {
    type: 'button',
    class: 'downloadImg',
    hidden: true,
    'aria-label': 'Download',
  });
  private readonly percent = h('span', {}, '0%');
  private readonly percentContainer = h('span', { hidden: true }, '| ', this.percent);

  private constructor() {
    super(h('div', { class: 'containerOfDownloadInfo' }));
    this.element.append(h('div', {}, this.text, this.barContainer), h('div', {}, this.picture, this.percentContainer));
  }

  setInfoText(text: string): void {
    this.text.textContent = text;
    this.element.hidden = !text;
  }
  showDownloadPicture(isShown: boolean): void {
    this.picture.hidden = !isShown;
  }
  showBar(): void {
    this.barContainer.hidden = this.percentContainer.hidden = false;
  }
  setProgress(percent: number): void {
    this.bar.value = percent;
    this.percent.textContent = `${Math.floor(percent)}%`;
  }
  hideProgress(): void {
    this.barContainer.hidden = this.percentContainer.hidden = true;
    this.setProgress(0);
  }
  addDownloadHandler(run: () => void): void {
    this.listen(this.picture, 'click', run);
  }
}

/**
 * Types of files that are moved to the public downloads folder, because other apps could not edit them in the app's own
 * folder.
 */
const typesForOtherApps = ['OO_SPREADSHEET', 'OO_PRESENTATION', 'MS_EXCEL'];

/** Ends a download that a page has started: opens the file, or moves it to the user's downloads. */
export async function onDownloadSuccess(path: string, fileType: string): Promise<void> {
  const { callerInterface, deviceOS } = VeltoGlobal.getInstance();
  const hasDownloads = hasNativeShell() && callerInterface === 'MOBILE' && deviceOS === 'Android';
  if (!hasDownloads || !typesForOtherApps.includes(fileType)) return DeviceFileUtil.openFile(path, fileType);
  const name = path.slice(path.lastIndexOf('/') + 1);
  await DeviceFileUtil.moveFile(path, deviceFolders.public, name);
  // Nothing else tells the user where the file is.
  plainAlert(`${name} is in your downloads.`);
}

const videoTypes = ['swf', 'avi'];

/**
 * Opens the documents of an answer: `<DOC_INFO_LIST><DOC_INFO id="D5" type="avi" name="…"/></DOC_INFO_LIST>`. The first
 * video is shown first, and swipes lead to the others.
 */
export function showMediaDocuments(answer: string): void {
  const infos = [...(parseXml(answer).getElementsByTagName('DOC_INFO_LIST')[0]?.children ?? [])];
  const contents = infos.map((info) => {
    const [id = '', type = '', name = ''] = ['id', 'type', 'name'].map(
      (attribute) => info.getAttribute(attribute) ?? '',
    );
    return { ID: id, NAME: name || `${id}.${type}`, type };
  });
  const plugin = new ContentPlugin();
  plugin.init({ CONTENTS: contents, VIEW_ONLY: true, SWIPE_NAVIGATION: true });
  plugin.setPluginData({ docId: contents.find(({ type }) => videoTypes.includes(type.toLowerCase()))?.ID });
  plugin.getViewUI();
}
