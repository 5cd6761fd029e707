/*
 * Drops a file and a text both on a zone and beside it, and compares which files arrive and which
 * events are handled, before and after the zone is disposed.
 */
import { expect, test } from 'vitest';
import { h } from '../../kit/index.ts';
import { DropZone } from './drop-zone.ts';

test('files are taken inside the zone and refused beside it; a dragged text is left alone', () => {
  const [row, beside, taken] = [h('p'), h('p'), [] as string[]];
  const zone = new DropZone(h('div', {}, row), (files) => taken.push(...files.map(({ name }) => name)));
  document.body.append(zone.element, beside);
  const drop = (target: Element, content: File | string) => {
    const dataTransfer = new DataTransfer();
    if (typeof content === 'string') dataTransfer.setData('text/plain', content);
    else dataTransfer.items.add(content);
    // The dispatch returns false once a listener has prevented the default, so true here means
    // handled.
    return !target.dispatchEvent(new DragEvent('drop', { dataTransfer, bubbles: true, cancelable: true }));
  };
  const file = new File(['1'], 'a.txt');
  const isHandled = [drop(row, file), drop(row, 'a text'), drop(beside, file), drop(beside, 'a text')];
  zone.dispose();
  // The last drop comes after disposal, when the window listeners must be gone.
  expect([taken, isHandled, drop(beside, file)]).toEqual([['a.txt'], [true, true, true, false], false]);
  beside.remove();
});
