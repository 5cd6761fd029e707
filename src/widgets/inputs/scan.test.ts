/*
 * Runs the scan box in a browser page against a test server session and checks which rounds it
 * reports, which it refuses and what it shows. A test mounts the box through `start`, types codes
 * that end in Enter, and waits for the `complete` event or for text in the page, because look-ups
 * and scales answer later than the keys. The box under test and the alert spy are shared by the
 * module, so hooks open a fresh session and clear the spy before a test and dispose of the box
 * after it. Pure helpers, such as the condition parser and the reading of weighing data, are
 * called directly.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import type { TestSuite } from '../../../server/for-tests.ts';
import { startSession } from '../../../test/session.ts';
import { replacePlainAlert } from '../../base/index.ts';
import { readWeighingData } from '../../contract/index.ts';
import { configureScanInput, evalCondition, ScanInput } from './index.ts';

let suite: TestSuite;
let scan: ScanInput | undefined;
const alerts = vi.fn();

beforeEach(() => {
  suite = startSession('MAYA');
  alerts.mockClear();
  replacePlainAlert(alerts);
});
afterEach(() => {
  scan?.dispose();
});

/**
 * The text found for `item_code` is stored under `item` in place of the scanned code, so I2001 is
 * reported as "Rice, long grain".
 */
const lookup = '<INPUT field="item" kind="lookup" table="item" lookupField="item_code" returnField="item_descr"/>';

/**
 * Keeps the new box in `scan`, so that `afterEach` can dispose of it. Without `repeats`, the box
 * is disabled after the last input until a refusal begins the round again.
 */
function start(inputs: string, mode?: 'check', repeats = false) {
  const input = (scan = new ScanInput(`<SCAN>${inputs}</SCAN>`, mode, repeats));
  document.body.append(input.element);
  const complete = vi.fn();
  input.events.on('complete', complete);
  const box = input.element.querySelector('input')!;
  return { input, complete, box, scans: (text: string) => userEvent.type(box, text) };
}

describe('a condition', () => {
  // The numbers in a condition count from 1 and the result from 0: A matches the first character
  // of AB123, so 3 becomes 2. Position 2 holds B, so 5 becomes 4. Position 9 lies past the end,
  // yields an empty character and counts as no match.
  test.each([
    ['SubString(1, A, 3, 5)', 2],
    ['SubString(1, a, 3, 5)', 2],
    ['SubString(2, A, 3, 5)', 4],
    ['SubString(9, A, 3, 5)', 4],
  ])('%s leads AB123 to %i', (condition, index) => expect(evalCondition('AB123', condition)).toBe(index));

  test('that is none is told', () => {
    // Three arguments leave only one target input, which is too few, so the result is 0.
    // `nextScanInput` ignores 0, and the sequence simply moves on by one.
    expect(evalCondition('AB123', 'SubString(1, A, 3)')).toBe(0);
    expect(() => start('<CONDITION><![CDATA[x]]></CONDITION>')).toThrow('Missing attribute <field>');
    expect(alerts.mock.calls.flat()).toEqual([
      'ScanInput -> evalCondition :: Invalid Left Condition in SubString [SubString(1, A, 3)]',
      'Exception in ScanInput::parseScanCondition(Node)\nMissing attribute <field>',
    ]);
  });
});

describe('a sequence of scans', () => {
  // The scanned code takes its place in the round at once, and the look-up later overwrites it
  // under the same key. A slow answer therefore cannot move `item` behind `box`.
  test('looks values up in the order in which they came, however fast', async () => {
    const { complete, scans } = start(`${lookup}<INPUT field="box"/>`);
    await scans('I2001{Enter}BOX7{Enter}');
    await vi.waitFor(() => expect(complete).toHaveBeenCalledOnce());
    expect(complete.mock.calls[0]![0]).toEqual([
      ['item', 'Rice, long grain'],
      ['box', 'BOX7'],
    ]);
  });

  // With a pause of 100 ms the answers arrive while the round is still being scanned. With no
  // pause and a delay of 50 ms, all twelve scans are in before the first answer.
  test.each([
    ['within', 100, 0],
    ['after', 0, 50],
  ])('leaves out one round and no more when a look-up fails %s it', async (_, pause, milliseconds) => {
    const inputs = `${lookup}<INPUT field="lot"/><INPUT field="machine" kind="weigh"/>`;
    const { box, input } = start(inputs, undefined, true);
    const rounds: unknown[] = [];
    input.events.on('complete', (round) => rounds.push(round.map(([, value]) => value).join()));
    suite.try('delay', { milliseconds, times: 9, match: 'ScanLookup' });
    // M2 is a machine that fails.
    for (const text of 'I2001 L1 M1 I9 L2 M1 I2002 L3 M2 I2003 L4 M1'.split(' ')) {
      box.value = text;
      box.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter' }));
      if (pause) await new Promise((resolve) => setTimeout(resolve, pause));
    }
    await vi.waitFor(() => expect(rounds).toEqual(['Rice, long grain,L1,M1,12.350,kg', 'Wheat flour,L4,M1,12.350,kg']));
    // Refusals are prepended, so the newest comes first. The companions are listed as they were
    // scanned, I2002 and not the name found for it.
    expect([...input.element.querySelectorAll('[role=alert] p')].map((line) => line.textContent)).toEqual([
      'M2 could not be read. TELNETMESSAGE: the line is dead\nLeft out with it: I2002, L3',
      'I9 was not found.\nLeft out with it: L2, M1',
    ]);
    // A dialog would receive the next scan.
    expect(alerts).not.toHaveBeenCalled();
  });

  test.each(['false', 'null', '\r\n'])('finds nothing if the server answers %j to a look-up', async (body) => {
    const { input, scans } = start(lookup);
    const answer = vi.spyOn(suite, 'answer').mockResolvedValue({ status: 200, type: 'text/plain', body });
    await scans('I2001{Enter}');
    await vi.waitFor(() => expect(input.element.textContent).toContain('I2001 was not found.'));
    answer.mockRestore();
  });

  // I9 and L1 fill the entry sequence, since the third input belongs to the other mode. I2001 then
  // opens a second round, which the switch cuts short while the look-up of I9 is still running.
  test('says what is left out when the user goes on with the other sequence', async () => {
    const inputs = `${lookup}<INPUT field="lot"/><INPUT field="item" mode="check"/>`;
    const { input, scans } = start(inputs, undefined, true);
    suite.try('delay', { milliseconds: 100, times: 2 });
    await scans('I9{Enter}L1{Enter}I2001{Enter}');
    input.switchTo('check');
    await vi.waitFor(() => expect(input.element.textContent).toContain('I9 was not found.'));
    expect(input.element.textContent).toContain('I2001 left out');
  });

  test('takes a weight that is typed while the machine has none, and then the scans that came meanwhile', async () => {
    const { complete, input, scans } = start('<INPUT field="machine" kind="weigh"/>', undefined, true);
    await scans('M3{Enter}M1{Enter}');
    // Failing inside the callback makes `waitFor` try again until the weight box is enabled.
    const weight = await vi.waitFor(
      () => input.element.querySelector('.scanWeighing input:enabled') ?? expect.fail('no weight can be typed'),
    );
    await userEvent.type(weight, '2,5{Enter}');
    await vi.waitFor(() => expect(complete).toHaveBeenCalledTimes(2));
    // A typed weight has no unit, and its comma becomes a point. M1 waits for M3, because scales
    // are read one after the other.
    expect(complete.mock.calls.map(([round]) => round.map(([, value]: string[]) => value))).toEqual([
      ['M3', '2.5'],
      ['M1', '12.350', 'kg'],
    ]);
  });

  test.each([
    ['nothing is found', () => {}, 'I9 was not found.'],
    ['the server fails', () => suite.try('status500'), 'I9 could not be looked up. The server has not answered'],
    ['the server refuses', () => suite.try('errors'), 'I9 could not be looked up. The server refused this.'],
  ])('stays where it is when %s', async (_, prepare, message) => {
    const { input, complete, scans } = start(lookup);
    prepare();
    await scans('I9{Enter}');
    // The message is shown just before the round begins again in the same step, so once it is
    // visible the box takes I2001.
    await vi.waitFor(() => expect(input.element.textContent).toContain(message));
    expect(alerts).not.toHaveBeenCalled();
    await scans('I2001{Enter}');
    await vi.waitFor(() => expect(complete).toHaveBeenCalledOnce());
  });

  // X1 matches, so 3 names index 2, and the input at index 1 is passed over without an entry in
  // the round.
  test('leaves out the inputs that the conditions pass over', async () => {
    const condition = '<CONDITION field="a">\n  <![CDATA[SubString(1, X, 3, 2)]]>\n</CONDITION>';
    const { complete, scans } = start(`<INPUT field="a"/><INPUT field="b"/><INPUT field="c"/>${condition}`);
    await scans('X1{Enter}C1{Enter}');
    await vi.waitFor(() =>
      expect(complete.mock.calls[0]?.[0]).toEqual([
        ['a', 'X1'],
        ['c', 'C1'],
      ]),
    );
  });

  test('takes only Y and N where it checks, and the key code 0 for Enter', async () => {
    const { complete, box, input, scans } = start('<INPUT field="ok" kind="yesNo" mode="check"/>', 'check');
    // Neither text is accepted: the comparison is exact, so a small y is no answer, nor is a code
    // that ends in Y.
    await scans('y{Enter}BOXY{Enter}');
    expect(complete).not.toHaveBeenCalled();
    expect(input.element.textContent).toContain('BOXY is left out.');
    await scans('N');
    box.dispatchEvent(new KeyboardEvent('keydown', { keyCode: 0 }));
    await vi.waitFor(() => expect(complete.mock.calls[0]?.[0]).toEqual([['ok', 'N']]));
  });

  test('reads the weighing machine that is scanned', async () => {
    const { complete, input, scans } = start('<INPUT field="machine" kind="weigh"/>');
    await scans('M2{Enter}');
    await vi.waitFor(() => expect(input.element.textContent).toContain('TELNETMESSAGE: the line is dead'));
    await scans('M3{Enter}');
    await vi.waitFor(() =>
      expect(input.element.querySelector<HTMLInputElement>('.scanWeighing input')?.placeholder).toBe(
        'Weighing in Progress...',
      ),
    );
    await page.getByRole('button', { name: 'Stop' }).click();
    await expect.element(page.getByText('M3 has shown no weight.')).toBeVisible();
    await scans('M1{Enter}');
    await vi.waitFor(() => expect(complete).toHaveBeenCalledOnce(), 2000);
    expect(complete.mock.calls[0]![0]).toEqual([
      ['machine', 'M1'],
      ['NET', '12.350'],
      ['UNIT', 'kg'],
    ]);
    // The weight outlives its round, because the scale is cleared only by the first scan of the
    // next one.
    expect(input.element.querySelector<HTMLInputElement>('.scanWeighing input')!.value).toBe('12.350');
  });

  // N is tested before S, so "SN" leads to the next step whatever the order of the letters.
  test.each([
    ['E', 'SN', ['next']],
    ['E', 'S', ['save']],
    ['F', 'N', []],
  ])('of the kind %s leads with "%s" to %s', async (kind, actions, expected) => {
    const { input, scans } = start('<INPUT field="a"/>');
    const done: string[] = [];
    const act = (name: string) => () => void done.push(name);
    configureScanInput(input, { kind, actions, isClosing: () => false, next: act('next'), save: act('save') });
    await scans('1{Enter}');
    // The action runs in a timeout after the event. A fixed wait also serves the row in which
    // nothing may happen.
    await new Promise((resolve) => setTimeout(resolve, 20));
    expect(done).toEqual(expected);
  });
});

// Without a separator, the whole text is one value under the name WEIGHT.
test.each([
  ['NET=1.5;UNIT=kg', ';', { NET: '1.5', UNIT: 'kg' }],
  ['1.5', '', { WEIGHT: '1.5' }],
])('the reading %s', (text, separator, expected) => {
  expect(Object.fromEntries(readWeighingData(text, separator))).toEqual(expected);
});
