import axe from 'axe-core';
import type { Page } from 'playwright-core';

/** Returns the critical and serious accessibility faults of the page as it shows, with their elements. */
export async function findBarriers(page: Page): Promise<string[]> {
  // Elements that are still fading in do not have their final colours. Fades that follow scrolling never end.
  await page.waitForFunction(() =>
    document
      .getAnimations()
      .every(({ playState, timeline }) => playState !== 'running' || timeline !== document.timeline),
  );
  if (!(await page.evaluate(() => 'axe' in window))) await page.evaluate(axe.source);
  const { violations } = await page.evaluate(() =>
    (window as unknown as { axe: typeof axe }).axe.run(document, { resultTypes: ['violations'] }),
  );
  return violations
    .filter(({ impact }) => impact === 'critical' || impact === 'serious')
    .map(({ id, nodes }) => `${id}: ${nodes.map(({ target }) => target.join(' ')).join(', ')}`);
}
