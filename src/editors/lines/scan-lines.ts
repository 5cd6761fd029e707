import { readScanMetadata } from '../../contract/index.ts';
import { h, Panel } from '../../kit/index.ts';
import { configureScanInput, ScanInput } from '../../widgets/index.ts';
import type { OpenTransaction } from '../transaction/index.ts';

/** Buttons of the form that a scan can press: Next, and Finish to save. */
export interface AfterScan {
  next(): void;
  save(): void;
}

/** A scan adds a line ("entry"), or fills in one that is in the list already ("check"). */
type Mode = 'entry' | 'check';
const modes: [Mode, string][] = [
  ['entry', 'Enter'],
  ['check', 'Check'],
];

/** Whether a form asks for scans. */
const asksForScans = (scanMetadata: string) => scanMetadata.trimStart().startsWith('<SCAN');

/** The scan box over a list. Each round of scans adds a line, or fills in a line that is in the list already. */
export class ScanLines extends Panel {
  private readonly scan: ScanInput;
  private mode: Mode = 'entry';

  private constructor(
    private readonly transaction: OpenTransaction,
    private readonly afterScan: AfterScan,
  ) {
    super(h('div', { class: 'scan-lines' }));
    const { details, events, pages } = transaction;
    const metadata = details.getForm(pages.current.formNo)!.scanMetadata;
    const { steps } = readScanMetadata(metadata);
    const offered = modes.filter(([mode]) => steps.some((step) => step.mode === mode));
    this.mode = offered[0]?.[0] ?? 'entry';
    if (offered.length > 1) this.element.append(this.drawModes(offered));
    this.scan = this.createScan(metadata);
    this.onDispose(
      events.on('scans', ({ count, obstacle, refused, holdsUpStep }) => {
        if (holdsUpStep) this.scan.showQueue(count, 'This page stays open until the scale has a weight.');
        else this.scan.showQueue(count, obstacle, () => transaction.scans.enterQueue());
        if (refused) this.scan.showRefused(refused);
      }),
    );
  }

  /** Creates the scan box; null where the form asks for no scans. */
  static create(transaction: OpenTransaction, afterScan: AfterScan): ScanLines | null {
    const { details, isReadOnly, pages } = transaction;
    const { scanMetadata = '' } = details.getForm(pages.current.formNo) ?? {};
    return isReadOnly || !asksForScans(scanMetadata) ? null : new ScanLines(transaction, afterScan);
  }

  private drawModes(offered: typeof modes): HTMLElement {
    const name = `scans-${this.transaction.pages.current.formNo}`;
    const options = offered.map(([mode, title]) => {
      const choose = () => {
        this.mode = mode;
        this.scan.switchTo(mode);
      };
      const box = h('input', { type: 'radio', name, checked: mode === this.mode, onchange: choose });
      return h('label', {}, box, h('span', {}, title));
    });
    return h('div', { class: 'choice-filter', role: 'radiogroup', 'aria-label': 'Scans' }, ...options);
  }

  private createScan(metadata: string): ScanInput {
    const { afterScan, transaction } = this;
    const { scans } = transaction;
    const scan = this.add(new ScanInput(metadata, this.mode, true));
    scan.showQueue(scans.count);
    scan.events.on('round', ({ values, weighing }) => scans.add(values, this.mode === 'check', weighing));
    scan.events.on('incompleteRound', (text) => (scans.incompleteRow = text));
    const { actions, kind } = readScanMetadata(metadata);
    configureScanInput(scan, { kind, actions, isClosing: () => this.disposed, ...afterScan });
    return scan;
  }

  focus(): void {
    this.scan.focus();
  }
}
