/*
 * Shows a generated PDF in a PdfView and checks which pages hold a canvas, which are listed,
 * whether a selection outlasts a zoom and how other data is refused. The PDF is written once,
 * while each test opens a view of its own. Drawing follows an observer and a timer, so most
 * results are polled.
 */
import { beforeAll, expect, onTestFinished, test } from 'vitest';
import { writePdf } from '../../../server/company/files/write.ts';
import { PdfView } from './index.ts';

let file: Blob;
beforeAll(() => {
  const lines = Array.from({ length: 200 }, (_, page) => [`Line of page ${page + 1}`]);
  file = new Blob([writePdf('Price list', lines)]);
});

/**
 * The fixed height bounds what counts as near: 500 pixels, and half as much again above and below.
 * The element goes away after each test, because the queries search the whole document.
 */
function open(): PdfView {
  const place = document.createElement('div');
  place.style.cssText = 'position: fixed; inset: 0 0 auto; height: 500px';
  document.body.append(place);
  const view = new PdfView(place);
  onTestFinished(() => {
    view.dispose();
    place.remove();
  });
  return view;
}
/**
 * Numbers of the pages that hold a canvas, in document order: "Prices, page 150" gives 150.
 */
const drawn = () =>
  [...document.querySelectorAll('.pdf-page:has(canvas)')].map(({ ariaLabel }) => Number(ariaLabel!.split(' ').at(-1)));

test('pages are drawn as they come near, and give their memory back behind the reader', async () => {
  const view = open();
  await view.show(file, { title: 'Prices' });
  expect([view.pageCount, drawn()[0]]).toEqual([200, 1]);
  document.querySelector('[aria-label="Prices, page 150"]')!.scrollIntoView();
  await expect.poll(drawn).toContain(150);
  // Passes only once page 1 and others left behind have dropped their canvases.
  await expect.poll(() => drawn().length).toBeLessThan(6);
  // The words of a page are added after its picture.
  const words = () => document.querySelector('[aria-label="Prices, page 150"]')!.textContent;
  await expect.poll(words).toContain('Line of page 150');
});

test('only the wanted pages show', async () => {
  const view = open();
  // The file ends at page 200, so 900 is dropped and two pages remain.
  await view.show(file, { title: 'Prices', pages: [3, 5, 900] });
  expect(view.pageCount).toBe(2);
  await expect.poll(drawn).toEqual([3, 5]);
});

test('a selected text stays selected when its page is drawn anew', async () => {
  const view = open();
  await view.show(file, { title: 'Prices', pages: [3], isSelectable: true });
  const findWords = () =>
    [...document.querySelectorAll('.pdf-text > span')].find((one) => one.textContent === 'Line of page 3');
  await expect.poll(findWords).toBeTruthy();
  getSelection()!.selectAllChildren(findWords()!);
  const canvas = document.querySelector('canvas');
  const width = findWords()!.getBoundingClientRect().width;
  view.area.zoomTo(2);
  // Zooming resizes the content, and a redraw puts a new canvas in place of the old one. Only then
  // does the selection below prove that the text elements were kept.
  await expect.poll(() => document.querySelector('canvas')).not.toBe(canvas);
  expect(String(getSelection())).toBe('Line of page 3');
  expect(findWords()!.getBoundingClientRect().width / width).toBeCloseTo(2, 1);
});

test('what is no PDF is refused', async () => {
  await expect(open().show(new Blob(['<html>']), { title: 'Prices' })).rejects.toThrow('This file is not a PDF');
});
