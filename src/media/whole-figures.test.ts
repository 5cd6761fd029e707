/*
 * Lays out a real table in a narrow scrolling box and checks which figures keep their colour at a
 * given scroll position. Scrolling, focus, a wider table and a replaced table each start a new
 * measurement, mostly after a delay, so the tests poll. The expected texts depend on the exact
 * column widths.
 */
import { expect, test } from 'vitest';
import { keepFiguresWhole } from './whole-figures.ts';

/** A box with 240 pixels, of which the first column keeps 90. The others have 100 each. */
function showTable(): HTMLElement {
  // Head, body and foot share the same texts. The class matters: only cells that match the
  // selector for figures are hidden.
  const row = (tag: string) =>
    `<tr>${['Tea', '1', '8,32,500.00', '3', '4'].map((text) => `<${tag} class="qv-number">${text}</${tag}>`).join('')}</tr>`;
  document.body.innerHTML = `
    <style>
      table { border-collapse: collapse; table-layout: fixed; width: 490px }
      th, td { box-sizing: border-box; width: 100px; padding: 0 8px; color: #000 }
      :is(th, td):first-child { position: sticky; left: 0; width: 90px }
      tfoot td { position: sticky; bottom: 0 }
    </style>
    <div style="overflow: auto; width: 240px">
      <table><thead>${row('th')}</thead><tbody>${row('td')}</tbody><tfoot>${row('td')}</tfoot></table>
    </div>`;
  return document.querySelector('div')!;
}

/** Texts that can be read in the rows of a part of the table, also if an edge cuts them. */
const readable = (part: string) =>
  [...document.querySelectorAll<HTMLElement>(`${part} tr > *`)]
    .filter((cell) => {
      // A column that starts at -10 ends at 90 and so lies wholly under the first one, which
      // stays.
      const left = cell.offsetLeft - document.querySelector('div')!.scrollLeft;
      const isInSight = !cell.previousElementSibling || (left > -10 && left < 240);
      return isInSight && getComputedStyle(cell).color === 'rgb(0, 0, 0)';
    })
    .map((cell) => cell.textContent)
    .join(' ');

// Columns 2 to 5 start at 90, 190, 290 and 390, and the room beside the first column reaches from
// 90 to 240. Scrolled by 60, the third stands at 130 to 230 and is whole. Scrolled by 90, the
// fourth stands at 200 to 300 and is cut, but its short "3" ends before the edge and stays
// readable.
test.each([
  ['at the beginning', 0, 'Tea 1'],
  ['where one column is whole', 60, 'Tea 8,32,500.00'],
  ['where one column ends at the edge', 150, 'Tea 3'],
  ['where the cut column has a short one', 90, 'Tea 8,32,500.00 3'],
  ['at the end', 250, 'Tea 4'],
])('%s, only whole figures of rows and totals can be read', async (_, scrollLeft, texts) => {
  const box = showTable();
  keepFiguresWhole(box);
  box.scrollLeft = scrollLeft;
  await expect.poll(() => readable('tbody')).toBe(texts);
  expect(readable('tfoot')).toBe(texts);
  // Headings stay readable even where their column is cut, as the rules name only td cells.
  expect(getComputedStyle(document.querySelector('th:nth-child(3)')!).color).toBe('rgb(0, 0, 0)');
});

test('a cell to type in scrolls into sight when it gets the focus, and a new table is followed as the first one was', async () => {
  const box = showTable();
  keepFiguresWhole(box);
  const cells = () => box.querySelectorAll<HTMLElement>('tbody td');
  cells()[2]!.innerHTML = '<input value="12" style="width: 100%" />';
  const field = () => getComputedStyle(cells()[2]!.firstElementChild!);
  await expect.poll(() => field().color).toBe('rgba(0, 0, 0, 0)');
  // A field hides its text by colour alone, so its frame remains.
  expect(field().opacity).toBe('1');
  // Without the browser's own scrolling, only the focus handler can move the box. The colour
  // returns at once through :focus-within, hence no poll.
  cells()[2]!.querySelector('input')!.focus({ preventScroll: true });
  expect(field().color).toBe('rgb(0, 0, 0)');
  // The cell stands right beside the first column: 190 - 100 = 90.
  const isAtStart = () => cells()[2]!.offsetLeft - box.scrollLeft === cells()[0]!.offsetWidth;
  expect(isAtStart()).toBe(true);
  // A typed figure widens the column beyond the edge.
  box.scrollLeft = 50;
  box.querySelector('table')!.style.width = '500px';
  await expect.poll(isAtStart).toBe(true);
  // This also removes the style element from the box, so it must be added again for the new table.
  box.replaceChildren(box.querySelector('table')!.cloneNode(true));
  box.scrollLeft = 0;
  await expect.poll(() => field().color).toBe('rgba(0, 0, 0, 0)');
});

test('a swipe that ends where no figure is whole goes on to the nearest column', async () => {
  const box = showTable();
  for (const cell of box.querySelectorAll('td')) cell.textContent = '8,32,500.00';
  keepFiguresWhole(box);
  // The second column now stands at 60 to 160 and the third at 160 to 260, both with cut figures.
  // Their distances from 90 are -30 and 70, so the box goes back by 30.
  box.scrollLeft = 30;
  await expect.poll(() => box.scrollLeft).toBe(0);
});
