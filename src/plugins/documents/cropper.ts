import type { CropperCanvas, CropperImage, CropperSelection } from 'cropperjs';
import type { CropTool } from '../core/index.ts';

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

/** The plugins' own tool for cutting pictures. */
export async function openCropper(container: HTMLElement, picture: HTMLImageElement): Promise<CropTool> {
  const { default: Cropper } = await import('cropperjs');
  const cropper = new Cropper(picture, { container, template });
  const canvas: CropperCanvas = cropper.getCropperCanvas()!;
  const image: CropperImage = cropper.getCropperImage()!;
  const selection: CropperSelection = cropper.getCropperSelection()!;
  // The library shows a copy of the picture, so the original is removed.
  picture.remove();
  return {
    zoom: (step) => void image.$zoom(step),
    setMoving: (isMoving) =>
      canvas.querySelector('cropper-handle[plain]')?.setAttribute('action', isMoving ? 'move' : 'select'),
    reset() {
      image.$resetTransform();
      image.$center('contain');
      selection.$reset();
    },
    cut() {
      // These two numbers of the matrix give the scale at which the picture is shown.
      const [a = 1, b = 0] = image.$getTransform();
      return selection.$toCanvas({ width: Math.round(selection.width / Math.hypot(a, b)) });
    },
    dispose: () => canvas.remove(),
  };
}
