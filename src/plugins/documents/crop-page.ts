import type { CropperCanvas, CropperImage, CropperSelection } from 'cropperjs';
import { mdiCrop, mdiCursorMove, mdiMagnifyMinusOutline, mdiMagnifyPlusOutline, mdiRestore } from '@mdi/js';
import { h, icon, Panel } from '../../kit/index.ts';
import type { PickedFile } from '../core/index.ts';
import type { HeaderButton, PopupPage } from './popup.ts';

const sides = ['n', 'e', 's', 'w', 'ne', 'nw', 'se', 'sw'];
const handles = sides.map((side) => `<cropper-handle action="${side}-resize"></cropper-handle>`);
const template = `<cropper-canvas background>
  <cropper-image translatable scalable initial-center-size="contain"></cropper-image>
  <cropper-shade hidden></cropper-shade>
  <cropper-handle action="select" plain></cropper-handle>
  <cropper-selection initial-coverage="0.85" movable resizable>
    <cropper-grid role="grid" covered></cropper-grid>
    <cropper-handle action="move" theme-color="transparent"></cropper-handle>${handles.join('')}
  </cropper-selection>
</cropper-canvas>`;

interface Parts {
  canvas: CropperCanvas;
  image: CropperImage;
  selection: CropperSelection;
}

const zoomStep = 0.1;

/** Cuts a picture to the part that matters. */
export class CropPage extends Panel implements PopupPage {
  readonly title = 'Crop';
  readonly back: HeaderButton;
  readonly done: HeaderButton;
  private parts: Parts | null = null;
  private readonly modeButton: HTMLButtonElement;
  private isMoving = false;

  constructor(
    private readonly file: PickedFile,
    finish: (cropped: PickedFile | null) => void,
    fail: (error: unknown) => void,
  ) {
    const place = h('div', { class: 'cropPlace' });
    super(h('div', { class: 'cropPage' }, place));
    this.back = { text: 'Cancel', run: () => finish(null) };
    this.done = { text: 'Done', run: () => void this.crop().then(finish, fail) };
    this.modeButton = this.createTool(mdiCursorMove, 'Enable move mode', () => this.setMoving(!this.isMoving));
    const tools = [
      this.modeButton,
      this.createTool(mdiMagnifyPlusOutline, 'Zoom in', () => this.parts?.image.$zoom(zoomStep)),
      this.createTool(mdiMagnifyMinusOutline, 'Zoom out', () => this.parts?.image.$zoom(-zoomStep)),
      this.createTool(mdiRestore, 'Reset cropper', () => this.reset()),
    ];
    this.element.append(h('div', { class: 'cropperOption', id: 'cropperOption' }, ...tools));
    this.start(place).catch(fail);
  }

  private createTool(path: string, title: string, run: () => void): HTMLButtonElement {
    return h(
      'button',
      { type: 'button', class: 'toolbarOption', title, 'aria-label': title, onclick: run },
      icon(path),
    );
  }

  private async start(place: HTMLElement): Promise<void> {
    const [{ default: Cropper }, address] = await Promise.all([import('cropperjs'), this.file.show()]);
    const picture = h('img', { src: address, alt: this.file.name });
    await picture.decode();
    if (this.disposed) return;
    const cropper = new Cropper(picture, { container: place, template });
    this.parts = {
      canvas: cropper.getCropperCanvas()!,
      image: cropper.getCropperImage()!,
      selection: cropper.getCropperSelection()!,
    };
    // The library leaves the picture without its place.
    picture.remove();
  }

  /** A finger either moves the picture or draws another part to keep. */
  private setMoving(isMoving: boolean): void {
    this.isMoving = isMoving;
    const title = isMoving ? 'Enable crop mode' : 'Enable move mode';
    this.modeButton.title = this.modeButton.ariaLabel = title;
    this.modeButton.replaceChildren(icon(isMoving ? mdiCrop : mdiCursorMove));
    this.parts?.canvas.querySelector('cropper-handle[plain]')?.setAttribute('action', isMoving ? 'move' : 'select');
  }

  private reset(): void {
    this.setMoving(false);
    this.parts?.image.$resetTransform();
    this.parts?.image.$center('contain');
    this.parts?.selection.$reset();
  }

  /** As sharp as the picture itself, not as the screen shows it. */
  private async crop(): Promise<PickedFile | null> {
    if (!this.parts) return null;
    const { image, selection } = this.parts;
    const [a = 1, b = 0] = image.$getTransform();
    const canvas = await selection.$toCanvas({ width: Math.round(selection.width / Math.hypot(a, b)) });
    const type = /^jpe?g$/i.test(this.file.fileType) ? 'image/jpeg' : 'image/png';
    const content = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve, type, 0.92));
    if (!content) throw new Error('The picture is too large to be cropped on this device.');
    return this.file.changedTo(content);
  }
}
