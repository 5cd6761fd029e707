const textFields = 'input:not([type=checkbox], [type=radio], [type=button]), textarea';

/**
 * Keeps the field that the user types in on the screen when the device is turned, although the texts above it take more
 * or fewer lines then. A field that he has scrolled away from stays away.
 */
export function keepTypingInView(): void {
  let width = window.innerWidth;
  let isInView = false;
  const observer = new IntersectionObserver((entries) => (isInView = entries.at(-1)!.isIntersecting));
  document.addEventListener('focusin', ({ target }) => {
    observer.disconnect();
    isInView = false;
    if ((target as Element).matches(textFields)) observer.observe(target as Element);
  });
  window.addEventListener('resize', () => {
    const isTurned = window.innerWidth !== width;
    width = window.innerWidth;
    const field = document.activeElement;
    if (!isTurned || !isInView || !field?.matches(textFields)) return;
    // The parts of the page take their new sizes first.
    requestAnimationFrame(() => field.scrollIntoView({ block: 'center' }));
  });
}
