import { h, keepFingersOff, Panel } from '../../kit/index.ts';
import { GraphComponent, type ReportSettings, type ReportStart } from './graph-component.ts';

export interface StackSettings extends Pick<ReportSettings, 'setTitle' | 'asksAtOnce'> {
  /** Called when another report of the stack shows. */
  onReportChange(): void;
}

/**
 * A report, and the reports that the user has opened from it. Only the last one shows; the others stay as they were.
 */
export class ReportStack extends Panel {
  private readonly names = new Map<string, string>();
  /** The scroll positions and pressed elements of the hidden reports. */
  private readonly hiddenStates: [top: number, pressed: Element | null][] = [];

  constructor(
    report: string,
    linked: Record<string, string> | undefined,
    private readonly settings: StackSettings,
  ) {
    super(h('div'));
    this.open(report, { linked }, settings);
  }

  private get shown(): GraphComponent {
    return this.children.at(-1) as GraphComponent;
  }
  /** The element around the report that scrolls. */
  private get scroller(): Element | null {
    return this.element.closest('.contents');
  }

  enter(): void {
    this.shown.enter();
  }

  get canGoBack(): boolean {
    return this.children.length > 1;
  }

  private open(report: string, start: ReportStart, settings: Omit<ReportSettings, 'names' | 'openReport'>): void {
    const openReport = (next: string, from: ReportStart) => this.openNext(next, from);
    this.add(new GraphComponent(report, start, { ...settings, names: this.names, openReport }));
  }

  private openNext(report: string, start: ReportStart): void {
    const { shown, scroller } = this;
    this.hiddenStates.push([scroller?.scrollTop ?? 0, document.activeElement]);
    shown.element.hidden = true;
    const { setTitle } = this.settings;
    this.open(report, start, { setTitle, goBack: () => this.gotoPrevReport() });
    // The new report is still empty. With this height it can scroll to the top, even below other reports.
    this.element.style.minHeight = `${scroller?.clientHeight ?? 0}px`;
    this.element.scrollIntoView();
    this.announceReport();
  }

  gotoPrevReport(): void {
    this.shown.dispose();
    const { shown, scroller } = this;
    shown.element.hidden = false;
    if (!this.canGoBack) this.element.style.minHeight = '';
    shown.drawHead();
    const [top, pressed] = this.hiddenStates.pop() ?? [0, null];
    scroller?.scrollTo(0, top);
    (pressed as HTMLElement | null)?.focus({ preventScroll: true });
    this.announceReport();
  }

  private announceReport(): void {
    // The second tap of a double tap must not hit the new report.
    keepFingersOff([this.element]);
    this.settings.onReportChange();
  }
}
