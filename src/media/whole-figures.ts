/** Selector of the cells with figures, in the tables of reports and of the component bundle. */
const figures = ":is(.qv-number, .report-number, [class*='-Right'], .qv-sell-name ~ *)";

/** Free space before and behind the figure of a cell, in pixels. */
const [spaceBefore, spaceBehind] = [6, 2];

let boxes = 0;

/** Returns the places of the columns that an edge of the box cuts, counted from 1. */
function cutColumns(box: HTMLElement, table: HTMLTableElement): number[] {
  const parts = [...table.tBodies, table.tFoot, table.tHead];
  const rows = parts.map((part) => part?.rows[0]);
  const cells = [...(rows.find((row) => row && [...row.cells].every(({ colSpan }) => colSpan === 1))?.cells ?? [])];
  let start = box.getBoundingClientRect().left + box.clientLeft;
  let end = start + box.clientWidth;
  const columns = cells.map((cell) => {
    const { left, right } = cell.getBoundingClientRect();
    const style = getComputedStyle(cell);
    const staysLeft = style.position === 'sticky' && style.left !== 'auto';
    const staysRight = style.position === 'sticky' && style.right !== 'auto';
    if (staysLeft) start = Math.max(start, right);
    if (staysRight) end = Math.min(end, left);
    return { left, right, stays: staysLeft || staysRight };
  });
  // The figure of a column that is wider than the box stands at its right end.
  const isCut = ({ left, right, stays }: (typeof columns)[number]) =>
    !stays && (right > end + spaceBehind || (left < start - spaceBefore && right - left <= end - start));
  return columns.flatMap((column, index) => (isCut(column) ? index + 1 : []));
}

/**
 * Hides the figures in those columns of a table that show only in part, while their box scrolls sideways: a part of an
 * amount reads like another amount. A cell in which the user types stays.
 */
export function keepFiguresWhole(box: HTMLElement): void {
  const name = `box${++boxes}`;
  const style = document.createElement('style');
  let hidden = '';
  const update = () => {
    const table = box.querySelector('table');
    if (!table || !box.clientWidth) return;
    const cells = cutColumns(box, table).map(
      (column) => `[data-figures=${name}] td:nth-child(${column}):not(:focus-within)${figures}`,
    );
    const rules = cells.map((cell) => `${cell} { color: transparent !important } ${cell} > * { opacity: 0 }`).join('');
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
  // Reading its place here would make the browser arrange the page before the table is complete.
  let scrollLeft = 0;
  const followScroll = () => {
    if (box.scrollLeft !== scrollLeft) update();
    ({ scrollLeft } = box);
  };
  box.addEventListener('scroll', followScroll, { passive: true });
}
