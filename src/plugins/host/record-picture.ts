import { checkNull, VeltoGlobal } from '../../base/index.ts';
import { recordPicture } from '../../contract/index.ts';
import { createCloseButton, DialogPopup, h, Panel } from '../../kit/index.ts';
import { loadObjDetails, TitleTemplate, type ObjDetails, type RecordReference } from '../../objects/index.ts';
import { reloadRecordPictures } from '../../widgets/index.ts';
import { AttachmentsPlugin } from '../attachments/index.ts';
import { isLocalId } from '../core/index.ts';
import { sentFiles } from './sent-files.ts';

/**
 * Returns initials for a record without a picture: the first letters of two words of its name, or of its only word. A
 * record without a name has the first letter of its object's name. Words are separated by blanks, or if there are none
 * by "-", "_" or ":".
 */
export function getInitialsLabel(name: string, objName: string): string {
  const text = checkNull(name).trim().toUpperCase();
  if (!text) return objName.trim().charAt(0).toUpperCase();
  const separator = [' ', '-', '_', ':'].find((character) => text.includes(character));
  const words = separator ? text.split(separator).filter(Boolean) : [text];
  return words
    .slice(0, 2)
    .map((word) => [...word][0])
    .join('');
}

/** Shows the record's own picture, or its initials with a button that adds a picture. */
class RecordPicture extends AttachmentsPlugin {
  constructor(
    objName: string,
    private readonly initials: string,
  ) {
    super();
    this.addHandler({
      onDone: ({ docId, action }) => {
        if (action === 'NONE') return;
        if (!docId || !isLocalId(docId)) return reloadRecordPictures(objName);
        // Lists show the server's pictures. So a waiting picture appears there only after it was sent.
        const stopListening = sentFiles.on('sent', ({ localId }) => {
          if (localId !== docId) return;
          stopListening();
          reloadRecordPictures(objName);
        });
      },
    });
  }

  protected override draw(): void {
    super.draw();
    const { element } = this.root;
    if (this.documents.shown.length) {
      element.append(h('button', { type: 'button', onclick: () => this.openThumbImage() }, 'Change'));
      return;
    }
    element.prepend(h('span', { class: 'docViewCustomMenuIcon noImgFound', 'aria-hidden': 'true' }, this.initials));
  }

  /** Opens the picture, where it can be replaced and removed. */
  private openThumbImage(): void {
    this.root.element.querySelector<HTMLElement>('.attachedFile')?.click();
  }
}

const nameOf = (details: ObjDetails, { key, values = {} }: RecordReference): string => {
  const template = new TitleTemplate(details.getForm(1)?.dispMetadata ?? '', (column) => details.getOptions(1, column));
  return (!template.isMarkup && template.write(values)?.name) || key;
};

/** Opens a record's own picture in a popup, where the user can add, replace and remove it. */
export async function openRecordPicture(record: RecordReference): Promise<void> {
  const { objName, key } = record;
  const details = await loadObjDetails(objName, { quiet: true });
  const name = nameOf(details, record);
  const plugin = new RecordPicture(objName, getInitialsLabel(name, objName));
  plugin.init({
    OBJ_NAME: objName,
    REF_SERIES: details.object?.refSeries ?? '',
    REF_ID: key,
    IS_HOSTED_MODE: VeltoGlobal.getInstance().isHostedMode(),
    LAYOUT: 'THUMBNAIL',
    PLUGIN_MODE: 'MANUAL',
    MAX_ALLOWED: 1,
    MULTIPLE_FILE_SELECTION: false,
    IS_CUSTOM_MENU_IMAGE: true,
    DOC_TYPE: recordPicture,
    CONTENT_TYPE: ['IMAGE'],
    DESCRIPTION_REQUIRED: '0',
  });
  const popup = new DialogPopup({ style: 'recordPicturePopup', glass: 'bgGlassAttachment' }, true);
  popup.element.ariaLabel = `Picture of ${name}`;
  const frame = popup.add(new Panel(h('div', { class: 'attachContentInsidePopup' })));
  const title = h('h2', { class: 'attachPopupTitle' }, name);
  frame.element.append(
    h(
      'div',
      { class: 'attchContentHeader' },
      title,
      createCloseButton(() => popup.hide()),
    ),
  );
  frame.add(plugin.getEditUI());
  popup.onDispose(() => plugin.dispose());
  popup.show();
}
