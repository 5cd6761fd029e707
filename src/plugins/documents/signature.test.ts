/*
 * Draws a stroke with synthetic pointer events, narrows the area and looks for the stroke's end in
 * the exported picture. It relies on real layout, resize observation and canvas drawing, so it has
 * to run in a browser.
 */
import { expect, test } from 'vitest';
import { SignatureArea } from './signature.ts';

test('a signature is sent whole after the phone was turned', async () => {
  const area = new SignatureArea((error) => expect(error).toBeUndefined());
  area.element.style.cssText = 'position:fixed;inset:0 auto auto 0;width:400px;height:200px';
  document.body.append(area.element);
  const canvas = area.element.querySelector('canvas')!;
  canvas.style.cssText = 'width:100%;height:100%';
  const { left, top } = canvas.getBoundingClientRect();
  const pen = { isPrimary: true, bubbles: true, buttons: 1, pressure: 0.5, clientY: top + 60 };
  const draw = (type: string, x: number) => canvas.dispatchEvent(new PointerEvent(type, { ...pen, clientX: left + x }));
  // The pad arrives by a dynamic import, so the pen is put down again until a stroke registers.
  await expect
    .poll(() => {
      draw('pointerdown', 20);
      return area.isEmpty;
    })
    .toBe(false);
  for (const x of [120, 200, 260, 300, 340, 380]) {
    draw('pointermove', x);
    // The signature pad ignores points that follow each other faster.
    await new Promise((resolve) => setTimeout(resolve, 20));
  }
  draw('pointerup', 380);

  area.element.style.width = '200px';
  // Resizing is handled asynchronously; reading earlier could export the old canvas. The last
  // point then moves from x = 380 to 196, as the scale is (200 - 4) / 380.
  await expect.poll(() => canvas.width / devicePixelRatio).toBeLessThan(210);
  const picture = await createImageBitmap(await (await area.read()).read());
  const copy = new OffscreenCanvas(picture.width, picture.height).getContext('2d')!;
  copy.drawImage(picture, 0, 0);
  // The end of the line, before the margin of 16 pixels.
  const end = picture.width - 40 * devicePixelRatio;
  const pixels = copy.getImageData(end, 0, 20 * devicePixelRatio, picture.height).data;
  expect(pixels.some((value) => value < 100)).toBe(true);
  area.dispose();
});
