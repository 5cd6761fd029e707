/*
 * Shows a picture with a toolbar for moving, zooming and resetting it, and turns the part the user
 * marks into a new file. The constructor draws the page at once and starts loading; the crop tool
 * follows later, from the surroundings or from cropper.ts, and is null until then. Done and Cancel
 * both end in the same callback, Cancel with null, while a failed load or cut goes to the other
 * callback.
 */
import { mdiCrop, mdiCursorMove, mdiMagnifyMinusOutline, mdiMagnifyPlusOutline, mdiRestore } from '@mdi/js';
import { h, icon, Panel } from '../../kit/index.ts';
import type { CropTool, PickedFile, Surroundings } from '../core/index.ts';
import { openCropper } from './cropper.ts';
import type { HeaderButton, PopupPage } from './popup.ts';

const zoomStep = 0.1;
/** Greatest number of steps by which the picture can be enlarged. It never gets smaller than at first. */
const maxSteps = 10;

/** Page where the user cuts a picture to the part that matters. */
export class CropPage extends Panel implements PopupPage {
  readonly title = 'Crop';
  readonly back: HeaderButton;
  readonly done: HeaderButton;
  private tool: CropTool | null = null;
  private readonly modeButton: HTMLButtonElement;
  private isMoving = false;
  private steps = 0;
  private readonly zoomIn = this.createTool(mdiMagnifyPlusOutline, 'Zoom in', () => this.zoom(1));
  private readonly zoomOut = this.createTool(mdiMagnifyMinusOutline, 'Zoom out', () => this.zoom(-1));

  constructor(
    private readonly file: PickedFile,
    private readonly surroundings: Surroundings,
    onFinished: (cropped: PickedFile | null) => void,
    onFailed: (error: unknown) => void,
  ) {
    const container = h('div', { class: 'cropPlace' });
    super(h('div', { class: 'cropPage' }, container));
    this.back = { text: 'Cancel', run: () => onFinished(null) };
    this.done = { text: 'Done', style: 'cropDoneButton', run: () => void this.crop().then(onFinished, onFailed) };
    this.modeButton = this.createTool(mdiCursorMove, 'Enable move mode', () => this.setMoving(!this.isMoving));
    const tools = [
      this.modeButton,
      this.zoomIn,
      this.zoomOut,
      this.createTool(mdiRestore, 'Reset cropper', () => this.reset()),
    ];
    this.element.append(h('div', { class: 'cropperOption', id: 'cropperOption' }, ...tools));
    this.showSteps(0);
    this.start(container).catch(onFailed);
  }

  private createTool(path: string, title: string, run: () => void): HTMLButtonElement {
    return h(
      'button',
      { type: 'button', class: 'toolbarOption', title, 'aria-label': title, onclick: run },
      icon(path),
    );
  }

  private async start(container: HTMLElement): Promise<void> {
    const picture = h('img', { src: await this.file.findPreviewUrl(), alt: this.file.name });
    // Waits until the picture is loaded and can be drawn. A broken one rejects here, which reaches
    // onFailed through the constructor.
    await picture.decode();
    if (this.disposed) return;
    const tool = this.surroundings.openCropper?.(container, picture) ?? (await openCropper(container, picture));
    // The page may have been closed while the tool was loading. The handler below is not
    // registered yet, so the tool has to be disposed here.
    if (this.disposed) return tool.dispose();
    this.tool = tool;
    this.onDispose(() => tool.dispose());
  }

  /** A finger either moves the picture or draws another part to keep. */
  private setMoving(isMoving: boolean): void {
    this.isMoving = isMoving;
    const title = isMoving ? 'Enable crop mode' : 'Enable move mode';
    // The title and icon name the mode that the next click brings, not the current one.
    this.modeButton.title = this.modeButton.ariaLabel = title;
    this.modeButton.replaceChildren(icon(isMoving ? mdiCrop : mdiCursorMove));
    this.tool?.setMoving(isMoving);
  }

  private zoom(direction: number): void {
    const steps = this.steps + direction;
    // A dimmed button still receives clicks. At 10 steps another one gives 11, at 0 zooming out
    // gives -1, and both end here.
    if (steps < 0 || steps > maxSteps) return;
    this.showSteps(steps);
    this.tool?.zoom(direction * zoomStep);
  }

  /**
   * Sets the number of steps, and dims the button that has no effect now. It is not disabled, so it keeps the focus.
   */
  private showSteps(steps: number): void {
    this.steps = steps;
    this.zoomIn.ariaDisabled = String(steps === maxSteps);
    this.zoomOut.ariaDisabled = String(steps === 0);
  }

  private reset(): void {
    // The tool in cropper.ts resets only the picture and the selection, so the mode is put back
    // separately.
    this.setMoving(false);
    this.showSteps(0);
    this.tool?.reset();
  }

  private async crop(): Promise<PickedFile | null> {
    // Done before the tool is there ends like Cancel, with null.
    if (!this.tool) return null;
    const canvas = await this.tool.cut();
    // The types jpg and jpeg, in capitals too, stay JPEG; any other, such as gif, becomes PNG, on
    // which the quality of 0.92 has no effect.
    const type = /^jpe?g$/i.test(this.file.fileType) ? 'image/jpeg' : 'image/png';
    const content = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve, type, 0.92));
    if (!content) throw new Error('The picture is too large to be cropped on this device.');
    return this.file.withContent(content);
  }
}
