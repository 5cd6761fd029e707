import axe from 'axe-core';
import type { Page } from 'playwright-core';

/** What shuts somebody out of the page as it shows: every critical and serious finding, with the elements. */
export async function findBarriers(page: Page): Promise<string[]> {
  // What is still fading in has no colours to judge.
  await page.waitForFunction(() => document.getAnimations().every(({ playState }) => playState !== 'running'));
  await page.evaluate(axe.source);
  const { violations } = await page.evaluate(() =>
    (window as unknown as { axe: typeof axe }).axe.run(document, { resultTypes: ['violations'] }),
  );
  return violations
    .filter(({ impact }) => impact === 'critical' || impact === 'serious')
    .map(({ id, nodes }) => `${id}: ${nodes.map(({ target }) => target.join(' ')).join(', ')}`);
}
