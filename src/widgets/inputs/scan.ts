import { Events, messageOf, plainAlert } from '../../base/index.ts';
import { readScanMetadata, type ScanLookup, type ScanMetadata, type ScanStep } from '../../contract/index.ts';
import { h, Widget } from '../../kit/index.ts';
import { askSuite } from '../../net/index.ts';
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

/** Takes the values of a form's scan inputs, one after the other. */
export class ScanInput extends Widget {
  /** Tells all names and values once the last input is done. */
  readonly events = new Events<{ complete: [name: string, value: string][] }>();
  private readonly steps: ScanStep[];
  private readonly conditions: ScanMetadata['conditions'];
  private readonly mapping: readonly string[];
  private readonly values = new Map<string, string>();
  /** -1 when the sequence has finished. */
  private index = 0;
  private readonly name = h('span', { 'aria-live': 'polite' });
  private readonly box = h('input', { class: 'scanboxinput', autocomplete: 'off', autocapitalize: 'off' });
  private readonly note = h('p', { class: 'scanNote', role: 'alert' });
  private readonly scale = new WeighingScale();
  /** Scans that come while the server is asked wait for their turn. */
  private work = Promise.resolve();

  /** Takes the scan metadata of the form. */
  constructor(
    metadata: string,
    private readonly mode: ScanStep['mode'] = 'entry',
  ) {
    super(h('div', { class: 'scanInput' }));
    const { steps, conditions, mapping } = readMetadata(metadata);
    this.mapping = mapping;
    this.steps = steps.filter((step) => step.mode === mode);
    this.conditions = conditions;
    this.element.append(h('label', { class: 'scanLabel' }, this.name, this.box), this.note, this.scale.element);
    this.box.addEventListener('input', () => this.refuseOtherThanYesOrNo());
    this.box.addEventListener('keydown', (event) => this.onKey(event));
    this.onDispose(() => this.scale.dispose());
    this.refresh();
  }

  private get current(): ScanStep | undefined {
    return this.steps[this.index];
  }

  /** Begins again with the first input. */
  reset(): void {
    this.values.clear();
    this.scale.clear();
    this.index = 0;
    this.refresh();
    this.focus();
  }

  /** A scanner types where the focus is. */
  focus(): void {
    this.box.focus();
  }

  protected refresh(): void {
    this.name.textContent = this.current?.label ?? '';
    this.box.disabled = !this.current;
    this.note.textContent = '';
  }

  private refuseOtherThanYesOrNo(): void {
    const asksYesOrNo = this.mode === 'check' && this.current?.kind === 'yesNo';
    if (asksYesOrNo && !['Y', 'N'].includes(this.box.value.trim())) this.box.value = '';
  }

  private onKey(event: KeyboardEvent): void {
    if (!endsScan(event)) return;
    event.preventDefault();
    const text = this.box.value.trim();
    // The next scan is typed into an empty box, also while this one is looked up.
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
    const step = this.current;
    if (!step || (!text && !step.optional)) return;
    this.values.set(step.field, text);
    if (step.kind === 'weigh' && !(await this.scale.readFromMachine(text))) return;
    if (step.kind === 'lookup' && !(await this.lookUp(step.lookup, text))) return;
    this.nextScanInput();
  }

  private async lookUp(lookup: ScanLookup, scanned: string): Promise<boolean> {
    try {
      const found = await this.executeLookupScanInput(lookup);
      if (found) this.values.set(lookup.returnColumn, found);
      else this.note.textContent = `Nothing found for ${scanned}`;
      return Boolean(found);
    } catch (error) {
      // A message in front would take what is scanned next.
      this.note.textContent = `${scanned} could not be looked up. ${messageOf(error)}`;
      return false;
    }
  }

  /** What the server has for the scanned value; empty when it has nothing. */
  private executeLookupScanInput({ table, field, returnField, returnColumn }: ScanLookup): Promise<string> {
    const value = this.values.get(returnColumn) ?? '';
    const parameters = { TABLE: table, FIELD: field, RETFIELD: returnField, RET_COL: returnColumn, VALUE: value };
    // Whoever scans on is not to be held up.
    return askSuite({ servlet: 'ScanLookupServlet', parameters, method: 'POST', isRepeatable: true, quiet: true });
  }

  /** Moves on, to the input that the conditions of this one name where there are any. */
  private nextScanInput(): void {
    const { field = '' } = this.current ?? {};
    const named = this.conditions
      .filter((condition) => condition.field === field)
      .map(({ condition }) => evalCondition(this.values.get(field) ?? '', condition))
      .filter((index) => index > 0);
    do this.index++;
    while (this.current && named.some((index) => index !== this.index));
    if (!this.current) this.index = -1;
    this.refresh();
    if (this.index < 0) this.events.emit('complete', this.createNewWeighEvent());
  }

  private createNewWeighEvent(): [string, string][] {
    return [...this.values, ...this.scale.data];
  }
}

/** What a form does with a finished scan. */
export interface ScanActions {
  /** "E": the scan drives an action. */
  kind: string;
  /** Holds "N" for the next step, "S" for save. */
  actions: string;
  isClosing(): boolean;
  next(): void;
  save(): void;
  /** Takes the place of both where the form reacts to clicks. */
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
