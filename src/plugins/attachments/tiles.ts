import { messageOf, writeTraceLog } from '../../base/index.ts';
import type { DocumentEntry } from '../../contract/index.ts';
import { h } from '../../kit/index.ts';
import { commonIcon } from '../../styles/icons/index.ts';
import { contentTypeOf, isLocalId } from '../core/index.ts';
import type { RecordDocuments } from '../documents/index.ts';

/** Longest side of a thumbnail in pixels. Also sharp screens show no more of a tile. */
const maxPixels = 240;

/** Ends when the last thumbnail was drawn. They are drawn one by one, because large photos need much memory. */
let lastDrawing: Promise<unknown> = Promise.resolve();

async function drawThumbnailImage(file: Blob): Promise<string> {
  const whole = await createImageBitmap(file);
  const factor = Math.min(1, maxPixels / Math.max(whole.width, whole.height));
  const canvas = h('canvas', { width: Math.round(whole.width * factor), height: Math.round(whole.height * factor) });
  const pen = canvas.getContext('2d')!;
  pen.imageSmoothingQuality = 'high';
  pen.drawImage(whole, 0, 0, canvas.width, canvas.height);
  whole.close();
  return canvas.toDataURL('image/jpeg', 0.8);
}

/** Returns the thumbnail of a picture. It is stored, so that the large picture is not loaded again for a tile. */
async function findThumbnail(documents: RecordDocuments, entry: DocumentEntry): Promise<string> {
  const { texts } = documents.surroundings.store;
  const name = `THUMBNAIL_${entry.id}`;
  const stored = await texts.find(name);
  if (stored) return stored;
  const drawing = lastDrawing.then(async () => drawThumbnailImage(await documents.read(entry)));
  lastDrawing = drawing.catch(() => {});
  const thumbnail = await drawing;
  if (!isLocalId(entry.id)) await texts.save(name, thumbnail);
  return thumbnail;
}

/** Elements to clone, by name. A record may need hundreds of each, and cloning is much faster than creating them. */
const templates = new Map<string, HTMLElement>();

function copyOf<E extends HTMLElement>(name: string, create: () => E): E {
  const template = templates.get(name) ?? create();
  templates.set(name, template);
  return template.cloneNode(true) as E;
}

/** Draws the thumbnail of a document: the picture itself, or an icon for other kinds of files. */
export function drawThumbnail(documents: RecordDocuments, entry: DocumentEntry): HTMLImageElement {
  const type = contentTypeOf(entry.fileType);
  const image = copyOf(`picture ${type}`, () => h('img', { class: 'tilePicture', src: commonIcon(type).uri, alt: '' }));
  if (type !== 'IMAGE') return image;
  findThumbnail(documents, entry).then(
    (address) => {
      image.src = address;
      image.classList.add('isPhoto');
      // Long pictures are shown whole, because a square tile would show only the middle of a signature.
      image.decode().then(
        () => image.classList.toggle('isLong', image.naturalWidth > 1.8 * image.naturalHeight),
        () => {},
      );
    },
    (error) => writeTraceLog(`No picture of ${entry.name}: ${messageOf(error)}`),
  );
  return image;
}

/** Creates a document's tile in a strip. Screen readers read its name, which is also visible except on pictures. */
export function createTile(documents: RecordDocuments, entry: DocumentEntry, open: () => void): HTMLElement {
  const { id, name, fileType, docType, isDeleted, metadata } = entry;
  const isImage = contentTypeOf(fileType) === 'IMAGE';
  const tile = copyOf(`tile ${isImage} ${isDeleted}`, () =>
    h('button', {
      type: 'button',
      class: `attachedFile ${isImage ? 'imageTile' : 'documentTile'} ${isDeleted ? 'docDisableDivBorderRadius deletedTile' : ''}`,
      cType: isImage ? 'I' : 'O',
    }),
  );
  tile.id = id;
  tile.title = name;
  // The form of these attributes is given from outside.
  tile.setAttribute('fileInfo', [id, name, fileType, docType].join('~SEP~'));
  tile.setAttribute('docMetaData', metadata);
  tile.setAttribute('aria-label', isDeleted ? `${name}, deleted` : name);
  tile.addEventListener('click', open);
  tile.append(drawThumbnail(documents, entry));
  if (!isImage) {
    const label = copyOf('name', () => h('span', { class: 'tileName wordWrap' }));
    label.textContent = name;
    tile.append(label);
  }
  if (isLocalId(id)) tile.append(h('span', { class: 'waitingMark', title: 'Not sent yet' }));
  return tile;
}
