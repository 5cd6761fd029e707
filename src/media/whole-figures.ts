/** Selector of the cells with figures, in the tables of reports and of the component bundle. */
const figures = ":is(.qv-number, .qv-figure, .report-number, [class*='-Right'], .qv-sell-name ~ *)";

/** Free space before and behind the figure of a cell, in pixels. */
const [spaceBefore, spaceBehind] = [6, 2];

let boxes = 0;

/**
 * Returns the places of the columns that an edge of the box cuts, counted from 1, and the width of the columns at the
 * left that stay.
 */
function measureColumns(box: HTMLElement, table: HTMLTableElement): { cutColumns: number[]; fixedWidth: number } {
  const parts = [...table.tBodies, table.tFoot, table.tHead];
  const rows = parts.map((part) => part?.rows[0]);
  const cells = [...(rows.find((row) => row && [...row.cells].every(({ colSpan }) => colSpan === 1))?.cells ?? [])];
  const boxStart = box.getBoundingClientRect().left + box.clientLeft;
  let start = boxStart;
  let end = start + box.clientWidth;
  const columns = cells.map((cell) => {
    const { left, right } = cell.getBoundingClientRect();
    const style = getComputedStyle(cell);
    const staysLeft = style.position === 'sticky' && style.left !== 'auto';
    const staysRight = style.position === 'sticky' && style.right !== 'auto';
    if (staysLeft) start = Math.max(start, right);
    if (staysRight) end = Math.min(end, left);
    return { left, right, stays: staysLeft || staysRight, isAtEnd: /end|right/.test(style.textAlign) };
  });
  const isCut = ({ left, right, stays, isAtEnd }: (typeof columns)[number]) => {
    if (stays) return false;
    const [isLeftCut, isRightCut] = [left < start - spaceBefore, right > end + spaceBehind];
    // A column that is wider than the box shows its figures when their end of it can be seen.
    if (right - left > end - start) return isAtEnd ? isRightCut : isLeftCut;
    return isLeftCut || isRightCut;
  };
  return {
    cutColumns: columns.flatMap((column, index) => (isCut(column) ? index + 1 : [])),
    fixedWidth: start - boxStart,
  };
}

/**
 * Hides the figures in those columns of a table that show only in part, while their box scrolls sideways: a part of an
 * amount reads like another amount. Cells to type in keep their frame. One that gets the focus keeps its figure, too,
 * and scrolls until it shows whole.
 */
export function keepFiguresWhole(box: HTMLElement): void {
  const name = `box${++boxes}`;
  const style = document.createElement('style');
  let hidden = '';
  let cutColumns: number[] = [];
  const update = () => {
    const table = box.querySelector('table');
    if (!table || !box.clientWidth) return;
    const columns = measureColumns(box, table);
    ({ cutColumns } = columns);
    box.style.scrollPaddingLeft = `${columns.fixedWidth}px`;
    const cells = cutColumns.map(
      (column) => `[data-figures=${name}] td:nth-child(${column}):not(:focus-within)${figures}`,
    );
    const rules = cells
      .map((cell) => `${cell}, ${cell} > input { color: transparent !important } ${cell} > :not(input) { opacity: 0 }`)
      .join('');
    if (rules === hidden && style.isConnected) return;
    style.textContent = hidden = rules;
    if (!style.isConnected) box.append(style);
  };
  box.dataset.figures = name;
  const sizes = new ResizeObserver(update);
  const observeTable = () => {
    const table = box.querySelector('table');
    if (table) sizes.observe(table);
  };
  sizes.observe(box);
  observeTable();
  // Another table may take the place of the first one.
  new MutationObserver(observeTable).observe(box, { childList: true });
  let scrollLeft = 0;
  let isWaiting = false;
  const readPlace = () => {
    isWaiting = false;
    if (box.scrollLeft !== scrollLeft) update();
    ({ scrollLeft } = box);
  };
  const followScroll = () => {
    if (isWaiting) return;
    isWaiting = true;
    // Before the frame is drawn, reading the place would make the browser arrange the page once more.
    requestAnimationFrame(() => setTimeout(readPlace));
  };
  box.addEventListener('scroll', followScroll, { passive: true });
  box.addEventListener('focusin', ({ target }) => {
    const cell = (target as Element).closest('td');
    if (!cell) return;
    update();
    if (cutColumns.includes(cell.cellIndex + 1)) cell.scrollIntoView({ block: 'nearest', inline: 'start' });
  });
}
