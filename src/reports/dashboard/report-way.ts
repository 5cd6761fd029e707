import { h, keepFingersOff, Panel } from '../../kit/index.ts';
import { GraphComponent, type ReportSettings, type ReportStart } from './graph-component.ts';

export interface WaySettings extends Pick<ReportSettings, 'setTitle' | 'asksAtOnce'> {
  /** The user has come to another report. */
  moved(): void;
}

/** A report, and those that the user has come to from it. Each stays as he has left it until he comes back. */
export class ReportWay extends Panel {
  private readonly names = new Map<string, string>();
  /** Where the user was in the reports that wait: how far he had scrolled, and what he had pressed. */
  private readonly places: [top: number, pressed: Element | null][] = [];

  constructor(
    report: string,
    linked: Record<string, string> | undefined,
    private readonly settings: WaySettings,
  ) {
    super(h('div'));
    this.open(report, { linked }, settings);
  }

  private get shown(): GraphComponent {
    return this.children.at(-1) as GraphComponent;
  }
  /** What scrolls around the report. */
  private get scroller(): Element | null {
    return this.element.closest('.contents');
  }

  enter(): void {
    this.shown.enter();
  }

  get canGoBack(): boolean {
    return this.children.length > 1;
  }

  private open(report: string, start: ReportStart, settings: Omit<ReportSettings, 'names' | 'follow'>): void {
    const follow = (next: string, from: ReportStart) => this.goTo(next, from);
    this.add(new GraphComponent(report, start, { ...settings, names: this.names, follow }));
  }

  private goTo(report: string, start: ReportStart): void {
    const { shown, scroller } = this;
    this.places.push([scroller?.scrollTop ?? 0, document.activeElement]);
    shown.element.hidden = true;
    const { setTitle } = this.settings;
    this.open(report, start, { setTitle, goBack: () => this.gotoPrevReport() });
    // Other reports may stand above it, and it is still empty.
    this.element.style.minHeight = `${scroller?.clientHeight ?? 0}px`;
    this.element.scrollIntoView();
    this.arrive();
  }

  gotoPrevReport(): void {
    this.shown.dispose();
    const { shown, scroller } = this;
    shown.element.hidden = false;
    if (!this.canGoBack) this.element.style.minHeight = '';
    shown.drawHead();
    const [top, pressed] = this.places.pop() ?? [0, null];
    scroller?.scrollTo(0, top);
    (pressed as HTMLElement | null)?.focus({ preventScroll: true });
    this.arrive();
  }

  private arrive(): void {
    // The second tap of a double tap was not meant for what has come up under it.
    keepFingersOff([this.element]);
    this.settings.moved();
  }
}
