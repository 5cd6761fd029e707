/**
 * The contribution.ts of each folder. At the start it registers the folder's screens, its functions on the window, and
 * its parts for lower floors. Large code loads when it is first used.
 */
const contributions = import.meta.glob<{ contribute: () => void }>('../*/contribution.ts', { eager: true });

export function registerContributions(): void {
  for (const { contribute } of Object.values(contributions)) contribute();
}
