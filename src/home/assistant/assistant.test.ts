/*
 * Runs the assistant in a real page: once from the slide menu, where one conversation has to
 * survive closing and enlarging, and once from a notification's start text. The glue functions
 * that the assistant's page expects on the window are replaced first, and each test begins with no
 * dialogs and a new session. The tests then click buttons by name and read the message bubbles.
 */
import '@angular/compiler';
import { beforeEach, expect, test, vi } from 'vitest';
import { buildQueryString, exportToWindow, openScreen, VeltoGlobal } from '../../base/index.ts';
import { closeComponentPopups, pageGlue } from '../../bridges/bundle/index.ts';
import { writeAssistantStart, type PageQuestion } from '../../contract/index.ts';
import { DialogPopup } from '../../kit/index.ts';
import { askSuite } from '../../net/index.ts';
import { contribute } from '../contribution.ts';
import { beginSession, defineDoubles } from '../for-tests.ts';
import { openSlideMenu } from '../slide-menu/slide-menu.ts';

contribute();
defineDoubles('feed', 'editor', 'dashboard', 'inbox', 'social');
pageGlue.load = async () =>
  exportToWindow({
    // The query travels in the servlet's address, so `{ a: '1' }` ends up behind the "?", apart
    // from `parameters`.
    askSuite: ({ servlet, query = {}, parameters, method, json }: PageQuestion) =>
      askSuite({ servlet: `${servlet}?${buildQueryString(Object.entries(query))}`, parameters, method, json }),
    // Reports failure at once, so a caller is never left waiting for data.
    callDataModel: (_request: unknown, _answer: unknown, failed: () => void) => failed(),
    hasSpeech: async () => false,
    hasSpeechPermission: async () => false,
    requestSpeechPermission: async () => {},
  });
beforeEach(() => {
  DialogPopup.hideAll();
  beginSession();
});

const find = (selector: string) => document.querySelector<HTMLElement>(selector);
/**
 * The name must equal the whole text, title or label. The first match in document order is
 * clicked, and a missing button throws, which fails the test.
 */
const press = (name: string) =>
  [...document.querySelectorAll<HTMLElement>('dialog button')]
    .find(({ textContent, title, ariaLabel }) => [textContent, title, ariaLabel].includes(name))!
    .click();
/**
 * Keeps what follows the last colon: "You: When?" gives "When?". Expected texts must therefore
 * contain no colon.
 */
const messages = () =>
  [...document.querySelectorAll('.msg-bubble')].map(({ textContent }) => textContent!.split(':').at(-1)!.trim());
/**
 * The array has one entry, so this also proves that nothing else has been said yet.
 */
const greeted = () => vi.waitFor(() => expect(messages()).toEqual([expect.stringContaining('What can I do for you?')]));

test("the conversation outlives the menu, until the user's own tap on another tab", async () => {
  openSlideMenu();
  press('Assistant');
  await greeted();
  const conversation = find('vxq-messages');
  expect(find('#vxq_showHeader')!.checkVisibility()).toBe(false);
  press('Close');
  expect(find('vxq-messages')).toBeNull();

  // The menu begins with the favourites by itself.
  openSlideMenu();
  press('Assistant');
  // `toBe` compares identity: the same element has to return, not an equal one built anew.
  expect(find('vxq-messages')).toBe(conversation);
  press('Resize');
  expect([find('.menuSlidePopupPanel'), find('#vxq_showHeader')!.checkVisibility()]).toEqual([null, true]);
  expect(find('vxq-messages')).toBe(conversation);
  find('#closeAssistant')!.click();
  await vi.waitFor(() => expect(find('vxq-messages')).toBeNull());

  openSlideMenu();
  press('Show all');
  // Ending the conversation awaits `mayEnd`, so the tab may change only after a delay.
  await vi.waitFor(() => expect(find('.menu-tabs [aria-pressed=true]')!.textContent).toBe('Show all'));
  press('Assistant');
  await greeted();
  expect(find('vxq-messages')).not.toBe(conversation);
  // A new sign-in ends the conversation.
  VeltoGlobal.getInstance().setSignedIn(true);
  // Checked without waiting, because the panel disposes itself while `sessionChanged` is being
  // emitted.
  expect(find('vxq-messages')).toBeNull();
});

test('a notification brings its request with the answer, and a list that opens closes it', async () => {
  const start = writeAssistantStart('When?', { Response: { identity: 'n1', response: 'On Monday' } });
  await openScreen('redirect', `AST.${start}`);
  await vi.waitFor(() => expect(messages().slice(1)).toEqual(['When?', 'On Monday']));
  // This popup is not from the menu, so disposing it disposes its panel too.
  closeComponentPopups();
  expect(find('vxq-assistant, [aria-label=Assistant]')).toBeNull();
});
