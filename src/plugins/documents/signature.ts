import type SignaturePad from 'signature_pad';
import type { PointGroup } from 'signature_pad';
import { h, Widget } from '../../kit/index.ts';
import { PickedFile } from '../core/index.ts';

/** Room, in pixels, for the thickness of a stroke. */
const edge = 4;

/** Scales strokes down until all of them lie within the given size. */
function shrink(strokes: PointGroup[], width: number, height: number): PointGroup[] {
  const points = strokes.flatMap((stroke) => stroke.points);
  const scale = Math.min(
    1,
    ...points.map(({ x, y }) => Math.min((width - edge) / x, (height - edge) / y)).filter((fit) => fit > 0),
  );
  if (scale === 1) return strokes;
  return strokes.map((stroke) => ({
    ...stroke,
    minWidth: stroke.minWidth * scale,
    maxWidth: stroke.maxWidth * scale,
    dotSize: stroke.dotSize * scale,
    points: stroke.points.map((point) => ({ ...point, x: point.x * scale, y: point.y * scale })),
  }));
}

/** Area where the user signs by finger, pen or mouse. */
export class SignatureArea extends Widget {
  private readonly canvas = h('canvas', { 'aria-label': 'Sign here', tabindex: 0 });
  private pad: SignaturePad | null = null;

  constructor(fail: (error: unknown) => void) {
    super(h('div', { class: 'signatureArea' }));
    const clear = h('button', { type: 'button', class: 'signatureClear', onclick: () => this.pad?.clear() }, 'Clear');
    this.element.append(this.canvas, h('span', { class: 'signatureLine', 'aria-hidden': 'true' }), clear);
    const size = new ResizeObserver(() => this.fit());
    size.observe(this.element);
    this.onDispose(() => size.disconnect());
    this.onDispose(() => this.pad?.off());
    import('signature_pad').then(({ default: Pad }) => {
      if (this.disposed) return;
      this.pad = new Pad(this.canvas, { penColor: '#1f2933', backgroundColor: '#fff', minWidth: 1, maxWidth: 3 });
      this.fit();
    }, fail);
  }

  /**
   * Fits the canvas to its new size. A drawing that no longer fits is made smaller, for instance when a phone is
   * turned.
   */
  private fit(): void {
    const { canvas, pad } = this;
    // A hidden canvas has no size. Its drawing stays as it is.
    if (!canvas.offsetWidth || !canvas.offsetHeight) return;
    const drawn = shrink(pad?.toData() ?? [], canvas.offsetWidth, canvas.offsetHeight);
    const ratio = Math.max(window.devicePixelRatio, 1);
    Object.assign(canvas, { width: canvas.offsetWidth * ratio, height: canvas.offsetHeight * ratio });
    canvas.getContext('2d')!.scale(ratio, ratio);
    pad?.clear();
    pad?.fromData(drawn);
  }

  get isEmpty(): boolean {
    return this.pad?.isEmpty() ?? true;
  }

  /** Returns the drawing with a narrow margin, without the empty rest of the area. */
  private cutOut(): HTMLCanvasElement {
    const margin = 16;
    const ratio = this.canvas.width / this.canvas.offsetWidth;
    const points = this.pad!.toData().flatMap((stroke) => stroke.points);
    const [left, right, top, bottom] = [
      Math.min(...points.map(({ x }) => x)) - margin,
      Math.max(...points.map(({ x }) => x)) + margin,
      Math.min(...points.map(({ y }) => y)) - margin,
      Math.max(...points.map(({ y }) => y)) + margin,
    ].map((place) => Math.round(place * ratio)) as [number, number, number, number];
    const cut = h('canvas', { width: right - left, height: bottom - top });
    const pen = cut.getContext('2d')!;
    pen.fillStyle = '#fff';
    pen.fillRect(0, 0, cut.width, cut.height);
    pen.drawImage(this.canvas, -left, -top);
    return cut;
  }

  /** Returns the signature as a file. Throws if there is none. */
  async read(): Promise<PickedFile> {
    if (this.isEmpty) throw new Error('Please provide signature first');
    const drawn = this.cutOut();
    const content = await new Promise<Blob | null>((resolve) => drawn.toBlob(resolve, 'image/jpeg', 0.9));
    return PickedFile.fromContent(content!, 'signature.jpeg');
  }
}
