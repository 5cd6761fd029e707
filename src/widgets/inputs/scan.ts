import { Events, messageOf, plainAlert } from '../../base/index.ts';
import { readScanMetadata, type ScanLookup, type ScanMetadata, type ScanStep } from '../../contract/index.ts';
import { h, Widget } from '../../kit/index.ts';
import { askSuite } from '../../net/index.ts';
import { bringsKeyboard } from './focus.ts';
import { VeltoTextBox, type TextSettings } from './text.ts';
import { WeighingScale } from './weighing.ts';

/** A scanner ends with Enter; some send the key code 0 instead. */
const endsScan = (event: KeyboardEvent) => event.key === 'Enter' || event.keyCode === 0;

/**
 * Index of the input that a condition names: "SubString(position, character, then, else)" looks at one character of the
 * scanned value; all its numbers count from 1.
 */
export function evalCondition(value: string, condition: string): number {
  const given = condition.slice(condition.indexOf('(') + 1, condition.lastIndexOf(')')).split(',');
  const [position = '', character = '', ...indexes] = given.map((argument) => argument.trim());
  if (indexes.length < 2 || ![position, ...indexes].every((text) => /^\d+$/.test(text))) {
    plainAlert(`ScanInput -> evalCondition :: Invalid Left Condition in SubString [${condition}]`);
    return 0;
  }
  const matches = value.charAt(Number(position) - 1).toLowerCase() === character.toLowerCase();
  return Number(indexes[matches ? 0 : 1]) - 1;
}

function readMetadata(text: string): ScanMetadata {
  try {
    return readScanMetadata(text);
  } catch (error) {
    plainAlert(`Exception in ScanInput::parseScanCondition(Node)\n${messageOf(error)}`);
    throw error;
  }
}

/** One pass through the inputs. */
interface Round {
  values: Map<string, string>;
  /** Look-ups that still run or have ended, by input: false where nothing was found. */
  lookups: Map<string, Promise<boolean>>;
}

/** A scan that was not taken. */
export interface RefusedScan {
  text: string;
  reason: string;
}

/**
 * Takes the values of a form's scan inputs, one after the other. It never waits for the server: a scan belongs to the
 * input that is at hand when it comes.
 */
export class ScanInput extends Widget {
  readonly events = new Events<{
    /** All names and values of a round. */
    complete: [name: string, value: string][];
    /** The last input of a round is filled, while its lookups may still run. Resolves to null for a refused round. */
    round: Promise<[name: string, value: string][] | null>;
  }>();
  private readonly steps: ScanStep[];
  private readonly conditions: ScanMetadata['conditions'];
  private readonly mapping: readonly string[];
  private round: Round = { values: new Map(), lookups: new Map() };
  /** -1 when the sequence has finished. */
  private index = 0;
  private readonly name = h('span', { 'aria-live': 'polite' });
  private readonly box = h('input', { class: 'scanboxinput', autocomplete: 'off', autocapitalize: 'off' });
  private readonly state = h('p', { class: 'scanState', role: 'status' });
  private readonly refusals = h('div', { role: 'alert' });
  private readonly refused = h('div', { class: 'scanNote', hidden: true }, this.refusals);
  private readonly scale = new WeighingScale();
  /** Scans that come while a machine is asked wait for their turn. */
  private work = Promise.resolve();
  private completing = Promise.resolve();

  /** Takes the scan metadata of the form. With `repeats`, the next round begins as soon as one is done. */
  constructor(
    metadata: string,
    private readonly mode: ScanStep['mode'] = 'entry',
    private readonly repeats = false,
  ) {
    super(h('div', { class: 'scanInput' }));
    const { steps, conditions, mapping } = readMetadata(metadata);
    this.mapping = mapping;
    this.steps = steps.filter((step) => step.mode === mode);
    this.conditions = conditions;
    const clear = () => {
      this.refusals.replaceChildren();
      this.refused.hidden = true;
      this.focus();
    };
    this.refused.append(h('button', { type: 'button', class: 'chip', onclick: clear }, 'Clear'));
    const label = h('label', { class: 'scanLabel' }, this.name, this.box);
    this.element.append(label, this.state, this.refused, this.scale.element);
    this.box.addEventListener('input', () => this.refuseOtherThanYesOrNo());
    this.box.addEventListener('keydown', (event) => this.onKey(event));
    this.box.addEventListener('pointerdown', () => this.bringKeyboard());
    this.onDispose(() => this.scale.dispose());
    this.refresh();
  }

  private get current(): ScanStep | undefined {
    return this.steps[this.index];
  }

  /** Begins again with the first input. */
  reset(): void {
    this.scale.clear();
    this.begin();
    this.focus();
  }

  private begin(): void {
    this.round = { values: new Map(), lookups: new Map() };
    this.index = 0;
    this.refresh();
  }

  /** A scanner types where the focus is. On a phone, the keyboard stays away until the box is tapped. */
  focus(): void {
    if (bringsKeyboard()) this.box.inputMode = 'none';
    this.box.focus({ preventScroll: true });
  }

  private bringKeyboard(): void {
    if (this.box.inputMode !== 'none') return;
    this.box.inputMode = 'text';
    // The box loses the focus, so that the tap focuses it again and opens the keyboard.
    this.box.blur();
  }

  /** Tells how many rounds the form has not taken in yet, and what holds them up. */
  showWaiting(count: number, obstacle = '', tryAgain = () => {}): void {
    this.state.textContent = count ? `${count} waiting${obstacle && `. ${obstacle} `}` : '';
    if (!count || !obstacle) return;
    const retry = () => {
      tryAgain();
      this.focus();
    };
    this.state.append(h('button', { type: 'button', class: 'chip', onclick: retry }, 'Try again'));
  }

  /**
   * Shows a refused scan until the user clears it. It does so in the page, because a dialog would receive the next
   * scan.
   */
  showRefused({ text, reason }: RefusedScan): void {
    this.refusals.prepend(h('p', {}, h('b', {}, text), ` ${reason}`));
    this.refused.hidden = false;
  }

  protected refresh(): void {
    this.name.textContent = this.current?.label ?? '';
    this.box.disabled = !this.current;
  }

  private refuseOtherThanYesOrNo(): void {
    const asksYesOrNo = this.mode === 'check' && this.current?.kind === 'yesNo';
    if (asksYesOrNo && !['Y', 'N'].includes(this.box.value.trim())) this.box.value = '';
  }

  private onKey(event: KeyboardEvent): void {
    if (!endsScan(event)) return;
    event.preventDefault();
    const text = this.box.value.trim();
    // The next scan is typed into an empty box.
    this.box.value = '';
    this.scale.stopWaiting();
    for (const part of this.readMapped(text))
      this.work = this.work.then(() => this.accept(part)).catch((error) => plainAlert(messageOf(error)));
  }

  /** One code may hold the values of several inputs, as a JSON object. */
  private readMapped(text: string): string[] {
    if (!this.mapping.length || !text.startsWith('{')) return [text];
    try {
      const scanned = JSON.parse(text) as Record<string, unknown>;
      return this.mapping.filter((name) => Object.hasOwn(scanned, name)).map((name) => String(scanned[name]));
    } catch {
      return [text];
    }
  }

  private async accept(text: string): Promise<void> {
    const { current: step, round } = this;
    if (!step || (!text && !step.optional)) return;
    // The last weight stays visible until the next round begins.
    if (!round.values.size) this.scale.clear();
    round.values.set(step.field, text);
    if (step.kind === 'weigh') {
      if (!(await this.scale.readFromMachine(text))) return;
      // The box in which a weight was typed is closed now.
      if (document.activeElement === document.body) this.focus();
    }
    this.nextScanInput(text);
    if (step.kind === 'lookup') round.lookups.set(step.field, this.lookUp(round, step, text));
    if (this.index < 0) this.finish(round);
  }

  private async lookUp(round: Round, step: ScanStep, scanned: string): Promise<boolean> {
    const { returnColumn } = step.lookup;
    let reason: string;
    try {
      const found = await this.executeLookupScanInput(step.lookup, round.values.get(returnColumn) ?? '');
      if (found) {
        round.values.set(returnColumn, found);
        return true;
      }
      reason = 'was not found.';
    } catch (error) {
      reason = `could not be looked up. ${messageOf(error)}`;
    }
    this.showRefused({ text: scanned, reason });
    // Where the round is not over, its input is scanned once more.
    if (round === this.round) {
      this.index = this.steps.indexOf(step);
      this.refresh();
    }
    return false;
  }

  /** Asks the server for the value that belongs to a scanned one; empty when there is none. */
  private executeLookupScanInput(lookup: ScanLookup, value: string): Promise<string> {
    const { table, field, returnField, returnColumn } = lookup;
    const parameters = { TABLE: table, FIELD: field, RETFIELD: returnField, RET_COL: returnColumn, VALUE: value };
    // A quiet request does not hold up the next scan.
    return askSuite({ servlet: 'ScanLookupServlet', parameters, method: 'POST', isRepeatable: true, quiet: true });
  }

  /** Moves on, to the input that the conditions of this one name where there are any. */
  private nextScanInput(scanned: string): void {
    const { field = '' } = this.current ?? {};
    const named = this.conditions
      .filter((condition) => condition.field === field)
      .map(({ condition }) => evalCondition(scanned, condition))
      .filter((index) => index > 0);
    do this.index++;
    while (this.current && named.some((index) => index !== this.index));
    if (!this.current) this.index = -1;
    this.refresh();
  }

  private finish(round: Round): void {
    const weighed = [...this.scale.data];
    const ready = Promise.all(round.lookups.values()).then((found) =>
      found.every(Boolean) ? this.createNewWeighEvent(round, weighed) : null,
    );
    this.events.emit('round', ready);
    this.completing = this.completing.then(async () => {
      const scanned = await ready;
      if (scanned) this.events.emit('complete', scanned);
    });
    if (this.repeats) this.begin();
  }

  private createNewWeighEvent(round: Round, weighed: [string, string][]): [string, string][] {
    return [...round.values, ...weighed];
  }
}

/** Actions of a form after a finished scan. */
export interface ScanActions {
  /** "E": the scan drives an action. */
  kind: string;
  /** Holds "N" for the next step, "S" for save. */
  actions: string;
  isClosing(): boolean;
  next(): void;
  save(): void;
  /** Replaces both actions in forms that react to clicks. */
  click?(): void;
}

/** Leads from a finished scan to the form's next or save action. */
export function configureScanInput(scan: ScanInput, form: ScanActions): void {
  scan.events.on('complete', () =>
    setTimeout(() => {
      if (form.kind !== 'E' || form.isClosing()) return;
      if (form.click) form.click();
      else if (form.actions.includes('N')) form.next();
      else if (form.actions.includes('S')) form.save();
    }),
  );
}

/** A text box of a form that a scanner fills: the end of a scan counts as leaving it. */
export class ScanTextBox extends VeltoTextBox {
  constructor(settings: TextSettings) {
    super(settings);
    // The next scan takes the place of this one.
    this.control.addEventListener('focus', () => this.control.select());
    this.listen(this.control, 'keydown', (event) => {
      if (!endsScan(event)) return;
      this.commit();
      this.control.select();
    });
  }
}
