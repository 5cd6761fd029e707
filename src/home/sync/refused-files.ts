/*
 * Lists the files that the server turned down and lets the user delete them from the device. The
 * panel reads the list once when it is built; after that each 'files' event brings the whole list
 * and the rows are built anew. A deletion therefore does not touch the rows itself: its row goes
 * with the next event.
 */
import { equalsIgnoreCase, getDefaultDisplayName, VeltoConstants } from '../../base/index.ts';
import { postObject } from '../../contract/index.ts';
import { h, Panel, VeltoAlertBox, Widget } from '../../kit/index.ts';
import { tellFailure } from '../../net/index.ts';
import { userMenu } from '../../objects/index.ts';
import { listRefusedFiles, offlineNews, removeRefusedFile, type RefusedFile } from '../../offline/index.ts';
import { Resources } from '../../styles/index.ts';

/** Title of the record to which a file belongs: its object and, if the device knows it, the record's key. */
function recordOf({ objName, recordKey }: RefusedFile): string {
  if (objName === postObject.objName) return 'Post';
  const title = userMenu.find(objName)?.title ?? getDefaultDisplayName(objName);
  // With the title 'Call' and the key '7' this gives 'Call 7'; with an empty key, trim takes off
  // the blank left at the end.
  return `${title} ${recordKey}`.trim();
}

/** List of the files that the server has refused for saved records. "Sync" sends them again. */
export class RefusedFilesPanel extends Panel {
  constructor() {
    super(h('div', { class: 'sync-rows' }));
    // Subscribed before the first read starts, so that a change during the read is drawn too.
    this.onDispose(offlineNews.on('files', (files) => this.draw(files)));
    listRefusedFiles().then(
      (files) => this.draw(files),
      (error) => tellFailure(error),
    );
  }

  private draw(files: RefusedFile[]): void {
    this.clear();
    for (const file of files) this.add(this.createRow(file));
  }

  private createRow(file: RefusedFile): Widget {
    const detail = h(
      'div',
      { class: 'sync-row-detail' },
      h('span', {}, file.name),
      h('span', {}, recordOf(file)),
      h('span', { class: 'offlineFailedTrans' }, file.failure),
    );
    const letter = h(
      'span',
      { class: 'noImgclass imgFeedIcon', 'aria-hidden': true },
      file.name.charAt(0).toUpperCase(),
    );
    const row = h('div', { class: 'sync-row' }, h('div', { class: 'sync-row-content' }, letter, detail));
    // Nothing waits for a click handler's promise, so a failure has to be reported here.
    const remove = () => this.remove(file).catch((error) => tellFailure(error));
    if (equalsIgnoreCase(VeltoConstants.showOfflineDelete, 'Y'))
      row.append(
        h(
          'button',
          { type: 'button', 'aria-label': `Delete ${file.name}`, onclick: remove },
          h('img', { class: 'deselectSubFormFeed', src: Resources.deleteImage.uri, alt: '' }),
        ),
      );
    return new Widget(row);
  }

  private async remove(file: RefusedFile): Promise<void> {
    const question = `${file.name} is only on this device. Delete it?`;
    // The first 'Delete' is the dialog's title, the second the button that counts as yes; any
    // other answer keeps the file.
    if (await VeltoAlertBox.getInstance().showConfirm(question, 'Delete', 'Delete')) await removeRefusedFile(file);
  }
}
