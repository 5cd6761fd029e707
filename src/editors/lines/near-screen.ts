/**
 * Returns an observer that reports elements when they come near the screen or leave it. Near is half a screen, also
 * inside a part of the page that scrolls, so that long lists are drawn before the user sees them.
 */
export const observeNearScreen = (follow: (element: Element, isNear: boolean) => void): IntersectionObserver =>
  new IntersectionObserver(
    (entries) => {
      for (const { isIntersecting, target } of entries) follow(target, isIntersecting);
    },
    { rootMargin: '50%', scrollMargin: '50%' } as IntersectionObserverInit,
  );
