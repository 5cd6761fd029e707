/**
 * Keeps a popup within what the user sees of the page, also after he has moved or enlarged it. On a phone, a page that
 * is wider than the screen would show only a part of a popup that fills the page.
 */
export function keepInSight(popup: HTMLElement): () => void {
  const { visualViewport: sight } = window;
  if (!sight) return () => {};
  let isPlaced = false;
  const place = () => {
    const { clientHeight, clientWidth } = document.documentElement;
    const isWhole = Math.abs(sight.width - clientWidth) < 2 && Math.abs(sight.height - innerHeight) < 2;
    // A page may have placed the popup itself.
    if (isWhole && !isPlaced) return;
    isPlaced = !isWhole;
    const edges = {
      top: sight.offsetTop,
      left: sight.offsetLeft,
      right: clientWidth - sight.offsetLeft - sight.width,
      bottom: Math.max(clientHeight, innerHeight) - sight.offsetTop - sight.height,
      'max-width': sight.width,
      'max-height': sight.height,
    };
    for (const [name, length] of Object.entries(edges))
      if (isWhole) popup.style.removeProperty(name);
      else popup.style.setProperty(name, `${length}px`, 'important');
  };
  for (const type of ['resize', 'scroll']) sight.addEventListener(type, place);
  place();
  return () => {
    for (const type of ['resize', 'scroll']) sight.removeEventListener(type, place);
  };
}
