import { checkNull, Events, messageOf, plainAlert } from '../../base/index.ts';
import { readScanMetadata, type ScanLookup, type ScanMetadata, type ScanStep } from '../../contract/index.ts';
import { h, Widget } from '../../kit/index.ts';
import { askSuite } from '../../net/index.ts';
import { bringsKeyboard } from './focus.ts';
import { VeltoTextBox, type TextSettings } from './text.ts';
import { WeighingScale } from './weighing.ts';

/** Whether a key ends a scan. Scanners send Enter, some the key code 0. */
const endsScan = (event: KeyboardEvent) => event.key === 'Enter' || event.keyCode === 0;

/**
 * Returns the index of the next input. The condition "SubString(position, character, then, else)" compares one
 * character of the scanned value, and names the next input for either result. Its numbers count from 1.
 */
export function evalCondition(value: string, condition: string): number {
  const values = condition.slice(condition.indexOf('(') + 1, condition.lastIndexOf(')')).split(',');
  const [position = '', character = '', ...indexes] = values.map((argument) => argument.trim());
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

/** One pass through the scan inputs of a form. */
interface Round {
  /** The scanned texts, by input. */
  scanned: Map<string, string>;
  /** The values of the round, by input: what a look-up has found for a scanned text, else the text itself. */
  values: Map<string, string>;
  /** Names and values that scales have shown for the round. */
  weights: [name: string, value: string][];
  /** Reasons to refuse the round, by input. A look-up that finds something resolves to an empty text. */
  faults: Map<string, Promise<string>>;
  /** Whether the user has gone on without the round before it was complete. */
  isLeftOut?: boolean;
}

const joinTexts = (texts: Iterable<string>) => [...texts].filter(Boolean).join(', ');
const createRound = (): Round => ({ scanned: new Map(), values: new Map(), weights: [], faults: new Map() });

/** Names and values of a round whose last input is filled. */
export interface ScannedRound {
  /** Null for a refused round. */
  values: Promise<[name: string, value: string][] | null>;
  /** Resolves when no scale is asked for the round any more. Until then, the user can type the weight. */
  weighing: Promise<void>;
}

/** A scan that was not accepted. */
export interface RefusedScan {
  text: string;
  reason: string;
}

/**
 * A box that receives the values of a form's scan inputs, one after the other. It does not wait for look-ups and
 * scales, so that the user can go on scanning. Only scans lead from one input to the next: a failure refuses the whole
 * round after its last scan. The scans of a user who does not look at the screen thus stay in their inputs.
 */
export class ScanInput extends Widget {
  readonly events = new Events<{
    /** All names and values of a round. */
    complete: [name: string, value: string][];
    /** The last input of a round is filled, while its look-ups and scales may still be asked. */
    round: ScannedRound;
    /** The scans of a round that is not complete; empty when a new round begins. */
    incompleteRound: string;
  }>();
  private readonly metadata: ScanMetadata;
  private round = createRound();
  /** -1 when the sequence has finished. */
  private index = 0;
  private readonly name = h('span', { 'aria-live': 'polite' });
  private readonly box = h('input', { class: 'scanboxinput', autocomplete: 'off', autocapitalize: 'off' });
  private readonly state = h('p', { class: 'scanState', role: 'status' });
  private readonly refusals = h('div', { role: 'alert' });
  private readonly refusalNote = h('div', { class: 'scanNote', hidden: true }, this.refusals);
  private readonly scale = new WeighingScale();
  /** Ends with the last reading. Scales are asked one after the other, because they share the box for the weight. */
  private weighing = Promise.resolve();
  /** The round for which a scale is asked at the moment. */
  private weighedRound: Round | null = null;
  /** Makes rounds report their values in the order in which they were scanned. */
  private completion = Promise.resolve();

  /** `metadata` is the scan metadata of the form. With `repeats`, the next round begins as soon as one is complete. */
  constructor(
    metadata: string,
    private mode: ScanStep['mode'] = 'entry',
    private readonly repeats = false,
  ) {
    super(h('div', { class: 'scanInput' }));
    this.metadata = readMetadata(metadata);
    const clear = () => {
      this.refusals.replaceChildren();
      this.refusalNote.hidden = true;
      this.focus();
    };
    this.refusalNote.append(h('button', { type: 'button', class: 'chip', onclick: clear }, 'Clear'));
    const label = h('label', { class: 'scanLabel' }, this.name, this.box);
    this.element.append(label, this.state, this.refusalNote, this.scale.element);
    this.box.addEventListener('keydown', (event) => this.onKey(event));
    this.box.addEventListener('pointerdown', () => this.bringKeyboard());
    this.onDispose(() => this.scale.dispose());
    this.refresh();
  }

  private get current(): ScanStep | undefined {
    return this.metadata.steps.filter(({ mode }) => mode === this.mode)[this.index];
  }

  private get asksYesOrNo(): boolean {
    return this.mode === 'check' && this.current?.kind === 'yesNo';
  }

  private get incompleteRound(): string {
    return this.current ? joinTexts(this.round.scanned.values()) : '';
  }

  /** Goes on with the other sequence. Refusals stay visible, and those of look-ups that still run join them. */
  switchTo(mode: ScanStep['mode']): void {
    const text = this.incompleteRound;
    if (text) this.showRefused({ text, reason: 'left out, because the row was not complete.' });
    this.mode = mode;
    this.reset();
  }

  /** Begins again with the first input. */
  reset(): void {
    this.round.isLeftOut = true;
    // A complete row still gets its weight.
    if (!this.weighedRound || this.weighedRound.isLeftOut) this.scale.clear();
    this.begin();
    this.focus();
  }

  private begin(): void {
    this.round = createRound();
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

  /**
   * Shows how many rounds the form has not processed yet, and why they have to wait. `tryAgain` is offered as a button.
   */
  showQueue(count: number, reason = '', tryAgain?: () => void): void {
    this.state.textContent = count ? `${count} waiting${reason && `. ${reason} `}` : '';
    if (!count || !reason || !tryAgain) return;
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
    this.refusalNote.hidden = false;
  }

  protected refresh(): void {
    this.name.textContent = this.current?.label ?? '';
    this.box.disabled = !this.current;
    this.box.autocapitalize = this.asksYesOrNo ? 'characters' : 'off';
    this.events.emit('incompleteRound', this.incompleteRound);
  }

  private onKey(event: KeyboardEvent): void {
    if (!endsScan(event)) return;
    event.preventDefault();
    const text = this.box.value.trim();
    // The next scan is typed into an empty box.
    this.box.value = '';
    for (const part of this.readMapped(text)) this.accept(part);
  }

  /** One code may hold the values of several inputs, as a JSON object. */
  private readMapped(text: string): string[] {
    const { mapping } = this.metadata;
    if (!mapping.length || !text.startsWith('{')) return [text];
    try {
      const scanned = JSON.parse(text) as Record<string, unknown>;
      return mapping.filter((name) => Object.hasOwn(scanned, name)).map((name) => String(scanned[name]));
    } catch {
      return [text];
    }
  }

  private accept(text: string): void {
    const { current: step, round } = this;
    if (!step || (!text && !step.optional)) return;
    // The whole text counts: a scanned code that ends in Y is no answer.
    if (this.asksYesOrNo && !['Y', 'N', ''].includes(text))
      return this.showRefused({ text, reason: 'is left out. Please answer Y or N.' });
    // The last weight stays visible until the next round begins.
    if (!round.scanned.size && !this.weighedRound) this.scale.clear();
    round.scanned.set(step.field, text);
    round.values.set(step.field, text);
    this.nextScanInput(text);
    if (step.kind === 'lookup') round.faults.set(step.field, this.lookUp(round, step.lookup));
    if (step.kind === 'weigh') {
      const reading = this.weighing.then(() => this.weigh(round, text));
      round.faults.set(step.field, reading);
      this.weighing = reading.then(() => {});
    }
    if (this.index < 0) this.finish(round);
  }

  /** Puts the weight that a scale shows into the round. Returns the reason if there is none. */
  private async weigh(round: Round, machineCode: string): Promise<string> {
    let fault = 'has shown no weight.';
    if (this.disposed || round.isLeftOut) return fault;
    this.weighedRound = round;
    const showFailure = (error: unknown) => (fault = `could not be read. ${messageOf(error)}`);
    const isRead = await this.scale.readFromMachine(machineCode, showFailure);
    this.weighedRound = null;
    // The box in which a weight was typed is closed now.
    if (document.activeElement === document.body) this.focus();
    if (!isRead) return fault;
    round.weights.push(...this.scale.data);
    return '';
  }

  /** Puts the text that the server finds into the round. Returns the reason if there is none. */
  private async lookUp({ values }: Round, lookup: ScanLookup): Promise<string> {
    const { returnColumn } = lookup;
    try {
      const found = await this.executeLookupScanInput(lookup, values.get(returnColumn) ?? '');
      if (!found) return 'was not found.';
      values.set(returnColumn, found);
      return '';
    } catch (error) {
      return `could not be looked up. ${messageOf(error)}`;
    }
  }

  /** Asks the server for the value that belongs to a scanned one; empty when there is none. */
  private async executeLookupScanInput(lookup: ScanLookup, value: string): Promise<string> {
    const { table, field, returnField, returnColumn } = lookup;
    const parameters = { TABLE: table, FIELD: field, RETFIELD: returnField, RET_COL: returnColumn, VALUE: value };
    // A quiet request does not hold up the next scan.
    const question = { servlet: 'ScanLookupServlet', parameters, method: 'POST', isRepeatable: true } as const;
    const found = checkNull(await askSuite({ ...question, quiet: true }));
    return found === 'false' ? '' : found;
  }

  /** Moves on to the next input, or to the one that the conditions of the current input name. */
  private nextScanInput(scanned: string): void {
    const { field = '' } = this.current ?? {};
    const named = this.metadata.conditions
      .filter((condition) => condition.field === field)
      .map(({ condition }) => evalCondition(scanned, condition))
      .filter((index) => index > 0);
    // An input that stands before this one is never reached, nor are two different ones: the sequence ends.
    do this.index++;
    while (this.current && named.some((index) => index !== this.index));
    if (!this.current) this.index = -1;
    this.refresh();
  }

  private finish(round: Round): void {
    const values = this.findRefused(round).then((refused) => {
      if (!refused) return this.createNewWeighEvent(round);
      this.showRefused(refused);
      if (round === this.round) this.begin();
      return null;
    });
    this.events.emit('round', { values, weighing: this.weighing });
    this.completion = this.completion.then(async () => {
      const scanned = await values;
      if (scanned) this.events.emit('complete', scanned);
    });
    if (this.repeats) this.begin();
  }

  /** Returns the first scan of a round that was not accepted, and names the others, which the user repeats with it. */
  private async findRefused({ faults, scanned }: Round): Promise<RefusedScan | null> {
    for (const [field, fault] of faults) {
      const reason = await fault;
      if (!reason) continue;
      const text = scanned.get(field)!;
      const others = joinTexts([...scanned].map(([name, other]) => (name === field ? '' : other)));
      return { text, reason: others ? `${reason}\nLeft out with it: ${others}` : reason };
    }
    return null;
  }

  private createNewWeighEvent({ values, weights }: Round): [string, string][] {
    return [...values, ...weights];
  }
}

/** Actions of a form after a finished scan. */
export interface ScanActions {
  /** "E": the scan drives an action. */
  kind: string;
  /** Letters of the form's actions: "N" next step, "S" save. */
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
    // The text is selected, so that the next scan replaces it.
    this.control.addEventListener('focus', () => this.control.select());
    this.listen(this.control, 'keydown', (event) => {
      if (!endsScan(event)) return;
      this.commit();
      this.control.select();
    });
  }
}
