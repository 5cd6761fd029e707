/**
 * Each folder that has something to register at start does it in its own small contribution.ts: screens by name,
 * functions on the window, what a lower floor left open. Whatever is heavy loads when it is first used.
 */
const contributions = import.meta.glob<{ contribute: () => void }>('../*/contribution.ts', { eager: true });

export function registerContributions(): void {
  for (const { contribute } of Object.values(contributions)) contribute();
}
