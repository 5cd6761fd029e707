const styles = ['freeFormContentOneColumn', 'freeFormContentTwoColumn', 'freeFormContentThreeColumn'];

/**
 * Lays fields out in as many columns as their container is wide enough for. Where they stand in group boxes, each box
 * has its own; tax details never take three.
 */
export function resizeMainContentPanel(container: HTMLElement, hasGroupBoxes = false): void {
  const width = container.offsetWidth;
  const wanted = width < 640 ? 0 : width < 1024 ? 1 : 2;
  const style = styles[container.id === 'TaxDetailsFlowPnl' ? Math.min(wanted, 1) : wanted]!;
  if (hasGroupBoxes) {
    for (const area of container.querySelectorAll('.groupContainer')) area.className = `${style} groupContainer`;
    return;
  }
  container.classList.remove('grpBoxfreeFormContents', ...styles);
  container.classList.add(style, 'freeformColumnContainer');
}
