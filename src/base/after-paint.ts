/**
 * Runs a function after the next paint, so that the user sees the answer to his touch first. A hidden page is not
 * painted, and does not wait.
 */
export function afterPaint(run: () => void): void {
  // The callbacks of a frame run before it is painted, and timers after it.
  if (document.hidden) setTimeout(run);
  else requestAnimationFrame(() => setTimeout(run));
}
