/*
 * Lets two users on two phones share a post and react to it, with real finger movements where the
 * app expects them. `openGroup` brings each user to the same group in a separate browser context,
 * so the sessions stay apart. Omar's page must show the post without a reload, while Maya has to
 * pull hers down to see his answer.
 */
import type { Page } from 'playwright-core';
import { test } from 'vitest';
import signIn from '../scripts/sign-in.mjs';
import { phone, useApp } from './served-app.ts';

const app = useApp();

/**
 * Several buttons may bear the name, and a click on more than one match would fail, so the last in
 * the document is taken.
 */
const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).last().click();

/** A phone on which the user looks at a group. */
async function openGroup(user: string): Promise<Page> {
  const page = await (await app.browser.newContext(phone)).newPage();
  await page.goto(app.address);
  await signIn(page, undefined, user);
  await page.getByText('Social', { exact: true }).click();
  await press(page, 'My Groups');
  await page.getByText('Field Sales North').click();
  await page.getByText('Lindgren').waitFor();
  return page;
}

/** A finger that goes down on an element, rests, and slides to another place before it is lifted. */
async function drag(
  page: Page,
  from: ReturnType<Page['locator']>,
  rest: number,
  findEnd: () => Promise<[x: number, y: number]>,
) {
  const line = await page.context().newCDPSession(page);
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', ...touchPoints: { x: number; y: number }[]) =>
    line.send('Input.dispatchTouchEvent', { type, touchPoints });
  const { x, y } = (await from.boundingBox())!;
  await touch('touchStart', { x: x + 20, y: y + 20 });
  await page.waitForTimeout(rest);
  // The end is looked up while the finger still rests, as the target may appear only during the
  // hold.
  const [endX, endY] = await findEnd();
  // Five steps lead from the start to the end: with a start at 120 and an end at 220, the finger
  // passes 140, 160, 180 and 200.
  for (const part of [0.2, 0.4, 0.6, 0.8, 1])
    await touch('touchMove', { x: x + 20 + (endX - x - 20) * part, y: y + 20 + (endY - y - 20) * part });
  await touch('touchEnd');
}

test('a picture that is posted reaches the colleague by itself; his answer and his reaction come with a pull', async () => {
  const [maya, omar] = [await openGroup('MAYA'), await openGroup('OMAR')];
  await maya.getByPlaceholder('Write a post').fill('The new shelf <3');
  await press(maya, 'Add new attachment.');
  const chooser = maya.waitForEvent('filechooser');
  await maya.getByText('Gallery', { exact: true }).click();
  await (await chooser).setFiles({ name: 'shelf.png', mimeType: 'image/png', buffer: await maya.screenshot() });
  await press(maya, 'Done');
  await maya.locator('.soc-discussion-panel .isPhoto').waitFor();
  await press(maya, 'Post');

  // Both are the same post, `received` on Omar's page and `own` on Maya's.
  const [received, own] = [omar, maya].map((page) => page.getByRole('article', { name: /Maya/ }).first());
  await received!.getByText('The new shelf <3').waitFor();
  await received!.locator('.isPhoto').waitFor();
  await received!.getByRole('button', { name: 'Comment' }).click();
  await omar.getByPlaceholder('Write a comment...').fill('It fits!');
  await received!.getByRole('button', { name: 'Post' }).click();
  await received!.getByText('It fits!').waitFor();
  // The hold of 800 ms brings up the reactions, and the finger is lifted on Love without a second
  // touch.
  await drag(omar, received!.getByRole('button', { name: 'Like' }), 800, async () => {
    const { x, y, width, height } = (await omar.getByRole('button', { name: 'Love' }).boundingBox())!;
    return [x + width / 2, y + height / 2];
  });
  await received!.getByRole('button', { name: 'Love' }).waitFor();

  const { x, y } = (await own!.boundingBox())!;
  // Listens before the pull, so that a quick request is not missed.
  const pull = maya.waitForRequest((request) => request.url().includes('CollabGetGroupPostsServlet'));
  // With no rest, the finger goes straight down by 150 pixels, from y + 20 to y + 170.
  await drag(maya, own!, 0, async () => [x + 20, y + 170]);
  await pull;
  await own!.getByText('It fits!').waitFor();
  await own!.getByRole('button', { name: '1 reaction' }).waitFor();
});
