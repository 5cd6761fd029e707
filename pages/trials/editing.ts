import { openScreen, VeltoConstants, VeltoGlobal } from '../../src/base/index.ts';
import { MenuEntry } from '../../src/contract/index.ts';
import { registerContributions } from '../../src/app/contributions.ts';
import { listWaiting, sync } from '../../src/offline/index.ts';
import { WallToWallPanel } from '../../src/widgets/index.ts';
import { findButton, typeInto, until } from './hands.ts';
import { signIn } from './sign-in.ts';

// The page of `npm run trial:editing`, which calls the functions on its window. Each of them does one thing on the
// editor's screens, and resolves when the screen shows that it is done.

const find = <E extends HTMLElement>(selector: string): E | undefined =>
  [...document.querySelectorAll<E>(selector)].find(
    (element) => element.checkVisibility() && !element.closest('[inert]'),
  );
const findAll = (selector: string) =>
  [...document.querySelectorAll<HTMLElement>(selector)].filter((element) => element.checkVisibility());

/**
 * Presses something until the screen shows what the press leads to. Questions are answered with yes, and messages are
 * closed. A step that has failed is tried again, as its user would.
 */
async function pressUntil(
  what: string,
  findTarget: () => HTMLElement | undefined,
  isDone: () => unknown,
): Promise<void> {
  let pressedAt = -Infinity;
  await until(
    what,
    () => {
      if (isDone()) return true;
      const target = findTarget();
      // A press that has led nowhere after this time has failed.
      if (target && performance.now() - pressedAt > 600) {
        pressedAt = performance.now();
        target.click();
      }
      return false;
    },
    answerQuestion,
  );
}

/** Presses a button until the screen shows another one. */
const press = (name: string, next: string) =>
  pressUntil(
    `${next} after ${name}`,
    () => findButton(name),
    () => findButton(next),
  );

function answerQuestion(question: HTMLDialogElement): boolean {
  const buttons = [...question.querySelectorAll('button')];
  // Amounts that are missing are asked for again by the next Finish.
  const answer = question.textContent.includes('save it so') ? /^Cancel$/ : /^(OK|Try again|Go on)$/;
  const yes = buttons.find(({ textContent }) => answer.test(textContent.trim())) ?? buttons.at(-1);
  console.log(`"${question.textContent}": ${yes?.textContent}`);
  yes?.click();
  return yes !== undefined;
}

/** Types values into the fields of the page at hand. */
async function fill(formNo: number, values: Record<string, string>): Promise<void> {
  for (const [name, value] of Object.entries(values)) {
    const id = `[id^="Detail${formNo}."][id$=".${name}"]`;
    typeInto(
      await until(name, () => find<HTMLInputElement>(`input${id}, textarea${id}, select${id}`), answerQuestion),
      value,
    );
  }
}

/** Adds a row to the table at hand. */
async function addRow(): Promise<void> {
  const countRows = () => findAll('.cell-table tbody tr').length;
  const before = countRows();
  await pressUntil(
    'a new row',
    () => findButton('Add'),
    () => countRows() > before,
  );
}

/** Types a value into a cell of a table. `column` counts from 0. */
async function fillCell(row: number, column: number, value: string): Promise<void> {
  const findCell = () => findAll('.cell-table tbody tr')[row]?.children[column] as HTMLElement | undefined;
  const cell = await until(`cell ${column}`, findCell, answerQuestion);
  cell.click();
  const input = await until('its input', () => cell.querySelector<HTMLInputElement>('input, select'), answerQuestion);
  typeInto(input, value);
  input.blur();
}

/** Opens a line of the list at hand. */
async function openLine(index: number): Promise<void> {
  const findLine = () => {
    const line = findAll('.line-texts, .cell-table tbody tr')[index];
    return line?.querySelector<HTMLElement>('.chip') ?? line;
  };
  await pressUntil('the page of the line', findLine, () => findButton('Done'));
}

/** Opens the list of a sub-form of the line at hand. */
async function openSubForm(title: string): Promise<void> {
  const findLink = () => findAll('.wizardSubFeed').find(({ textContent }) => textContent.includes(title));
  await pressUntil(title, findLink, () => findButton('Back') && findButton('Add'));
}

/**
 * Chooses items in the list of a look-up by their quantities, and gives up those without one. Returns the codes of all
 * chosen items, as they are listed.
 */
async function choose(quantities: Record<string, string>): Promise<string[]> {
  const codeOf = (choice: HTMLElement) => /I2\d{3}/.exec(choice.textContent)?.[0] ?? '';
  const boxOf = (choice: HTMLElement) => choice.querySelector<HTMLInputElement>('input[type=checkbox]')!;
  // Long lists draw their rows when these come near the screen.
  const findChoices = () => {
    const choices = findAll('.choice');
    return choices.length > 0 && choices.every(codeOf) && choices;
  };
  for (const choice of await until('the choice', findChoices, answerQuestion)) {
    const quantity = quantities[codeOf(choice)];
    if (quantity) typeInto(choice.querySelector<HTMLInputElement>('input[id$=".qty"]')!, quantity);
    else if (quantity === '') boxOf(choice).click();
  }
  return findAll('.choice')
    .filter((choice) => boxOf(choice).checked)
    .map(codeOf);
}

/** Returns the texts of the shown list: one for each line, and the sum below them. */
function read(): { lines: string[]; total: string } {
  const textOf = (element: HTMLElement) => element.innerText.replace(/\s+/g, ' ').trim();
  const rows = findAll('.cell-table tbody tr');
  const lines = rows.length
    ? rows.map((row) => [...row.children].map((cell) => textOf(cell as HTMLElement)).join(' | '))
    : findAll('.line-list li').map(textOf);
  return { lines, total: find('.line-total strong')?.textContent ?? '' };
}

async function begin(objName: string, objType: string, keyValues: string): Promise<void> {
  const entry = MenuEntry.of({ objName, objType, title: objName, isOfflineEnabled: 'true' });
  void openScreen('editor', entry, { mode: keyValues ? 'E' : 'A', keyValues });
  await until('the first form', () => findButton('Next'), answerQuestion);
}

/** Opens the transaction again that was open when the app ended, as a sign-in does. */
async function resume(): Promise<void> {
  const state = VeltoGlobal.getInstance();
  state.events.emit('started', state);
  await until('the unfinished work', () => find('.editor-notice') && findButton('Next'), answerQuestion);
}

/** Saves the transaction. Resolves when the server has it. */
async function finish(): Promise<void> {
  await pressUntil(
    'the summary',
    () => findButton('Finish'),
    () => find('#summary_msgLabel'),
  );
  for (let tries = 0; (await listWaiting()).length; tries++) {
    if (tries > 20) throw new Error('The transaction still waits.');
    await sync().catch(() => {});
  }
}

await signIn();
Object.assign(VeltoConstants, { userId: 'MAYA', conApplNm: 'SFA', GEO_POS_OPTION: '0', autoSync: 'Y' });
registerContributions();
VeltoGlobal.getInstance().setSignedIn(true);
new WallToWallPanel('Home').enter();
Object.assign(window, {
  trial: { addRow, begin, choose, fill, fillCell, finish, openLine, openSubForm, press, read, resume },
});
