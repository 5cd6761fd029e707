const styles = ['freeFormContentOneColumn', 'freeFormContentTwoColumn', 'freeFormContentThreeColumn'];

/**
 * Lays fields out in one, two or three columns, by the width of their container. Each group box has its own columns.
 * Tax details never have three.
 */
export function resizeMainContentPanel(container: HTMLElement, hasGroupBoxes = false): void {
  const width = container.offsetWidth;
  const styleIndex = width < 640 ? 0 : width < 1024 ? 1 : 2;
  const style = styles[container.id === 'TaxDetailsFlowPnl' ? Math.min(styleIndex, 1) : styleIndex]!;
  if (hasGroupBoxes) {
    for (const area of container.querySelectorAll('.groupContainer')) area.className = `${style} groupContainer`;
    return;
  }
  container.classList.remove('grpBoxfreeFormContents', ...styles);
  container.classList.add(style, 'freeformColumnContainer');
}
