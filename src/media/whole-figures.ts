/** Selector of the cells with figures, in the tables of reports and of the component bundle. */
const figures = ":is(.qv-number, .qv-figure, .report-number, [class*='-Right'], .qv-sell-name ~ *)";

let boxes = 0;

/** Left and right end of the figure in a cell. */
function endsOf(cell: Element): { left: number; right: number } {
  let part = cell;
  for (let inner = part.firstElementChild; inner?.textContent.trim() === part.textContent.trim();)
    [part, inner] = [inner, inner.firstElementChild];
  if (!(part instanceof HTMLInputElement)) {
    const range = document.createRange();
    range.selectNodeContents(part);
    return range.getBoundingClientRect();
  }
  // The browser does not tell the width of a text in a field. No digit is wider than 0.7 of its height.
  const { right } = part.getBoundingClientRect();
  return { left: right - 6 - 0.7 * parseFloat(getComputedStyle(part).fontSize) * part.value.length, right };
}

interface Columns {
  /** Places of the columns that an edge of the box cuts, counted from 1. */
  cut: number[];
  /** Places of the cut columns in which the edge cuts a figure. */
  hidden: number[];
  /** Width of the columns at the left that stay. */
  fixedWidth: number;
  /** Returns the pixels from the nearest column to its place beside these, or 0 while a figure or text shows. */
  measureDistance: () => number;
}

function measureColumns(box: HTMLElement, table: HTMLTableElement): Columns {
  const parts = [...table.tBodies, table.tFoot, table.tHead];
  const rows = parts.map((part) => part?.rows[0]);
  const cells = [...(rows.find((row) => row && [...row.cells].every(({ colSpan }) => colSpan === 1))?.cells ?? [])];
  const boxStart = box.getBoundingClientRect().left + box.clientLeft;
  let start = boxStart;
  let end = start + box.clientWidth;
  const columns = cells.map((cell, index) => {
    const { left, right } = cell.getBoundingClientRect();
    const style = getComputedStyle(cell);
    const staysLeft = style.position === 'sticky' && style.left !== 'auto';
    const staysRight = style.position === 'sticky' && style.right !== 'auto';
    if (staysLeft) start = Math.max(start, right);
    if (staysRight) end = Math.min(end, left);
    // The first column stays in all these tables, but a row that was just drawn may not say so yet.
    return { place: index + 1, left, right, stays: staysLeft || staysRight || index === 0 };
  });
  // A column that scrolls to an edge may end at a fraction of a pixel beside it.
  const isInSight = ({ left, right }: (typeof columns)[number]) => right > start + 1 && left < end - 1;
  const cut = columns
    .filter((column) => !column.stays && isInSight(column) && (column.left < start - 1 || column.right > end + 1))
    .map(({ place }) => place);
  const cutsFigure = (cell: Element) => {
    const { left, right } = endsOf(cell);
    // The last pixels of the box fade.
    return right > left && (left < start || right > end - 6);
  };
  const hidden = cut.filter((place) =>
    [...table.querySelectorAll(`td:nth-child(${place})${figures}`)].some(cutsFigure),
  );
  const measureDistance = () => {
    const inSight = columns.filter((column) => !column.stays && isInSight(column));
    const showsText = (cell: Element) => {
      const { left, right } = endsOf(cell);
      return right > start + 6 && left < end - 6;
    };
    const shows = ({ place }: (typeof columns)[number]) =>
      !hidden.includes(place) && [...table.querySelectorAll(`td:nth-child(${place})`)].some(showsText);
    if (inSight.some(shows)) return 0;
    const distances = inSight.map(({ left }) => left - start);
    return distances.sort((one, other) => Math.abs(one) - Math.abs(other))[0] ?? 0;
  };
  return { cut, hidden, fixedWidth: start - boxStart, measureDistance };
}

/**
 * Moves the nearest column into sight when a swipe ends where none can be read. With large text on a phone, the edges
 * often cut all figures. `measureDistance` returns the pixels to that column, or 0.
 */
export function endSwipesAtColumns(box: HTMLElement, measureDistance: () => number): void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  let isHeld = false;
  const scrollOn = () => {
    const left = measureDistance();
    const isStill = matchMedia('(prefers-reduced-motion: reduce)').matches;
    if (left) box.scrollBy({ left, behavior: isStill ? 'auto' : 'smooth' });
  };
  const waitForRest = () => {
    clearTimeout(timer);
    if (!isHeld) timer = setTimeout(scrollOn, 150);
  };
  const followFinger = ({ touches }: TouchEvent) => {
    isHeld = touches.length > 0;
    waitForRest();
  };
  box.addEventListener('scroll', waitForRest, { passive: true });
  for (const type of ['touchstart', 'touchend', 'touchcancel'] as const)
    box.addEventListener(type, followFinger, { passive: true });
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
  let cut: number[] = [];
  const update = () => {
    const table = box.querySelector('table');
    if (!table || !box.clientWidth) return;
    const columns = measureColumns(box, table);
    ({ cut } = columns);
    box.style.scrollPaddingLeft = `${columns.fixedWidth}px`;
    const cells = columns.hidden.map(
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
  /** Scrolls a cell with the focus out from under the edges. */
  const showCell = (target: Element | null) => {
    const cell = target?.closest('td');
    if (!cell) return;
    update();
    const firstCut = cut.find((place) => place <= cell.cellIndex + 1);
    if (!firstCut) return;
    // A column before the cell that is cut makes room for the next one, so that no cells without figures stand there.
    const first = cell.closest('tr')!.cells[Math.min(firstCut, cell.cellIndex)]!;
    first.scrollIntoView({ block: 'nearest', inline: 'start' });
  };
  let scrollWidth = 0;
  const sizes = new ResizeObserver(() => {
    update();
    if (box.scrollWidth === scrollWidth) return;
    ({ scrollWidth } = box);
    // A typed figure may widen its column beyond the edge.
    showCell(box.querySelector('input:focus'));
  });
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
    // Rows that scroll into sight may have longer figures.
    if (cut.length || box.scrollLeft !== scrollLeft) update();
    ({ scrollLeft } = box);
  };
  const followScroll = () => {
    if (isWaiting) return;
    isWaiting = true;
    // Before the frame is drawn, reading the place would make the browser arrange the page once more.
    requestAnimationFrame(() => setTimeout(readPlace));
  };
  box.addEventListener('scroll', followScroll, { passive: true });
  endSwipesAtColumns(box, () => {
    const table = box.querySelector('table');
    return table && box.clientWidth ? measureColumns(box, table).measureDistance() : 0;
  });
  box.addEventListener('focusin', ({ target }) => showCell(target as Element));
}
