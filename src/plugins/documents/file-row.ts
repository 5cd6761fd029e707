import { mdiClose, mdiCrop } from '@mdi/js';
import { h, icon, Panel } from '../../kit/index.ts';
import { commonIcon } from '../../styles/icons/index.ts';
import { extensionOf, type DetailForm, type PickedFile } from '../core/index.ts';
import type { RecordDocuments } from './record-documents.ts';
import type { ChosenFile } from './selection.ts';

const longestName = 19;

/** Shortens a long name to its beginning and its extension. */
export function shortenName(name: string): string {
  const extension = extensionOf(name);
  if (name.length <= longestName) return name;
  return `${name.slice(0, longestName - (extension.length + 1) - 2)}...${extension}`;
}

const rounded = (size: number) => Math.round(size * 100) / 100;

export function sizeText(bytes: number): string {
  const kilobytes = rounded(bytes / 1024);
  if (!kilobytes) return '';
  return kilobytes > 1024 ? `${rounded(bytes / 1024 / 1024)} MB` : `${kilobytes} KB`;
}

/** Draws the preview of a file: the picture itself, or an icon for its kind. */
export function drawPreview(file: PickedFile): HTMLImageElement {
  const { uri } = commonIcon(file.contentType);
  const image = h('img', { class: 'previewImg', src: uri, alt: '' });
  if (file.isImage)
    file.findPreviewUrl().then(
      (address) => {
        image.src = address;
        image.classList.add('cropOptionImage');
      },
      // The icon stays.
      () => {},
    );
  return image;
}

interface RowActions {
  remove(): void;
  crop(): void;
}

/** A chosen file with its name, the inputs for its details and its progress. */
export class FileRow extends Panel {
  private readonly progress = h('progress', { max: 100, 'aria-label': 'Sent' });
  private readonly note = h('p', { class: 'fileFault', role: 'alert' });
  private readonly tools: HTMLButtonElement[];
  private readonly details: DetailForm;

  constructor(
    readonly chosen: ChosenFile,
    documents: RecordDocuments,
    docType: string,
    hasDescription: boolean,
    actions: RowActions,
  ) {
    const { file } = chosen;
    super(h('div', { class: 'dropFilesFeed' }));
    const tool = (path: string, title: string, style: string, onclick: () => void, id?: string) =>
      h(
        'button',
        { type: 'button', class: style, id, title, 'aria-label': `${title} ${file.name}`, onclick },
        icon(path),
      );
    this.tools = [tool(mdiClose, 'Remove', 'cancelImg cancelIcon', actions.remove, `IMGID_${file.id}`)];
    if (file.isImage) this.tools.unshift(tool(mdiCrop, 'Crop', 'cropOption', actions.crop));
    const caption = h(
      'div',
      { class: 'fileInfo' },
      h('span', { class: 'fileName', title: file.name }, shortenName(file.name)),
      h('span', { class: 'fileSize' }, sizeText(file.size)),
    );
    this.element.append(drawPreview(file), caption, ...this.tools, this.progress, this.note);
    const settings = {
      id: file.id,
      objName: documents.record.objName,
      type: documents.findType(docType),
      restrictions: documents.restrictions,
      hasDescription,
    };
    this.details = documents.surroundings.createDetailForm(chosen, settings);
    if (!this.details.isEmpty) this.add(this.details);
    this.refresh();
  }

  /** Shows the values that the server has read from the file. */
  showDetails(): void {
    this.details.refresh();
  }

  /** Replaces typed names by the records that they name. Resolves to false when a name matches no record. */
  async resolveNames(): Promise<boolean> {
    return (await this.details.resolveNames?.()) ?? true;
  }

  /** Shows the file's progress and error. */
  refresh(): void {
    const { progress, fault } = this.chosen;
    const isSending = progress >= 0;
    this.progress.hidden = !isSending;
    this.progress.value = progress;
    // The file is sent, and the server is at work on it. How long that takes is unknown.
    if (progress >= 99) this.progress.removeAttribute('value');
    this.note.textContent = fault;
    this.note.hidden = !fault;
    for (const button of this.tools) button.disabled = isSending;
  }
}
