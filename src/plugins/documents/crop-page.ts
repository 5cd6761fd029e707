import { mdiCrop, mdiCursorMove, mdiMagnifyMinusOutline, mdiMagnifyPlusOutline, mdiRestore } from '@mdi/js';
import { h, icon, Panel } from '../../kit/index.ts';
import type { CropTool, PickedFile, Surroundings } from '../core/index.ts';
import { openCropper } from './cropper.ts';
import type { HeaderButton, PopupPage } from './popup.ts';

const zoomStep = 0.1;

/** Cuts a picture to the part that matters. */
export class CropPage extends Panel implements PopupPage {
  readonly title = 'Crop';
  readonly back: HeaderButton;
  readonly done: HeaderButton;
  private tool: CropTool | null = null;
  private readonly modeButton: HTMLButtonElement;
  private isMoving = false;

  constructor(
    private readonly file: PickedFile,
    private readonly surroundings: Surroundings,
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
      this.createTool(mdiMagnifyPlusOutline, 'Zoom in', () => this.tool?.zoom(zoomStep)),
      this.createTool(mdiMagnifyMinusOutline, 'Zoom out', () => this.tool?.zoom(-zoomStep)),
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
    const picture = h('img', { src: await this.file.show(), alt: this.file.name });
    await picture.decode();
    if (this.disposed) return;
    const tool = this.surroundings.openCropper?.(place, picture) ?? (await openCropper(place, picture));
    if (this.disposed) return tool.dispose();
    this.tool = tool;
    this.onDispose(() => tool.dispose());
  }

  /** A finger either moves the picture or draws another part to keep. */
  private setMoving(isMoving: boolean): void {
    this.isMoving = isMoving;
    const title = isMoving ? 'Enable crop mode' : 'Enable move mode';
    this.modeButton.title = this.modeButton.ariaLabel = title;
    this.modeButton.replaceChildren(icon(isMoving ? mdiCrop : mdiCursorMove));
    this.tool?.setMoving(isMoving);
  }

  private reset(): void {
    this.setMoving(false);
    this.tool?.reset();
  }

  private async crop(): Promise<PickedFile | null> {
    if (!this.tool) return null;
    const canvas = await this.tool.cut();
    const type = /^jpe?g$/i.test(this.file.fileType) ? 'image/jpeg' : 'image/png';
    const content = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve, type, 0.92));
    if (!content) throw new Error('The picture is too large to be cropped on this device.');
    return this.file.changedTo(content);
  }
}
