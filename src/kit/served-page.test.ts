/*
 * Shows small pieces of served markup in a page attached to the document, then clicks links or
 * lets pictures load and checks the outcome. The helper hands the page a few functions and records
 * the arguments of each `show` call for the assertions to compare.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { h, ServedPage } from './index.ts';

async function showPage(markup: string) {
  const page = new ServedPage(h('div'));
  onTestFinished(() => page.dispose());
  document.body.append(page.element);
  const calls: unknown[][] = [];
  const functions = {
    show: (...values: unknown[]) => void calls.push(values),
    open: () => false,
    fail: () => Promise.reject(new Error('no')),
  };
  await page.show(markup, functions);
  return { page, calls };
}

// `void(0)` counts as no call, so only `onclick` runs there. The semicolon inside 'a;b' does not
// split the call, a rejected `fail` does not hold back `show('after')`, and the last row names
// none of the functions passed in.
test.each([
  [`<a href="javascript:show('x')">`, [['x']]],
  [`<a onclick="show(true, null, 1)" href="javascript:void(0)">`, [[true, null, 1]]],
  [`<a onclick="javascript:show('a;b'); return false;" href="/tarvex/x">`, [['a;b']]],
  [`<a onclick="fail(); show('after'); return open()" href="/tarvex/x">`, [['after']]],
  [`<a onclick="window.close(); location='/x'; eval('1')" href="#">`, []],
])('%s calls what it may, and is not followed', async (link, expected) => {
  const { page, calls } = await showPage(`${link}Go</a>`);
  const follow = vi.fn((event: Event) => event.preventDefault());
  let isFollowed = false;
  document.addEventListener(
    'click',
    (event) => {
      const target = (event.target as Element).closest('a[href]:not([href^="#"])');
      // Read before `follow` prevents the default itself; the page's own listeners have already
      // run, in the capture phase.
      isFollowed = target !== null && !event.defaultPrevented;
      follow(event);
    },
    { once: true },
  );
  page.element.querySelector<HTMLElement>('a, [role=button]')!.click();
  expect([calls, isFollowed]).toEqual([expected, false]);
});

test('pictures come from the server; one that is missing hides itself, and a loaded one calls once', async () => {
  vi.stubGlobal('hostURL', 'https://suite.example');
  onTestFinished(() => void vi.unstubAllGlobals());
  const picture = 'data:image/gif;base64,R0lGODlhAQABAAAAACw=';
  const { page, calls } = await showPage(
    `<img id="a" src="${picture}" onload="show('loaded')"><img src="data:x" onerror="this.style.display='none'">
     <img src="/tarvex/images/a.png"><a href="">Top</a><a href="/tarvex/b">B</a>`,
  );
  // The picture's own load event may come before or after this; whichever is first removes
  // `data-onload`, so `show` runs once.
  page.runLoadCalls();
  const [first, second, third] = page.findAll<HTMLImageElement>('img');
  await vi.waitFor(() => expect(second!.hidden).toBe(true));
  await first!.decode().catch(() => {});
  expect(calls).toEqual([['loaded']]);
  expect(third!.getAttribute('src')).toBe('https://suite.example/tarvex/images/a.png');
  expect(page.findAll('a').map((link) => link.getAttribute('href'))).toEqual(['#', 'https://suite.example/tarvex/b']);
});
