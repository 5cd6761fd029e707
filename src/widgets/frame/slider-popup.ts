import { createCloseButton, DialogPopup, h, Panel, widgetOf, type WidgetLike } from '../../kit/index.ts';
import { NavigationGrid } from './navigation-grid.ts';

/** Names of the slide types in the panel's style classes. */
const slideNames = ['leftToRight', 'rightToLeft', 'rightToCenter'] as const;

/** A panel that slides in from a side, with a title, content that scrolls, and a footer. */
export class VeltoSliderPopupPanel extends DialogPopup {
  /** 0 from the left, 1 from the right, 2 from the right to the middle. */
  slideType: 0 | 1 | 2 = 1;
  override isReused = true;
  /** Slot 3 holds the title; 1 and 2 are free. */
  readonly header = new NavigationGrid(3);
  readonly footer = new NavigationGrid(3);
  private readonly content = new Panel(h('div', { class: 'sliderContent' }));
  private readonly titleLabel = h('div');

  /** Width and height in percent of the window. */
  constructor(widthPercent = 40, heightPercent = 40) {
    super({ style: 'veltoSliderPopupPanel' }, true);
    this.element.style.setProperty('--slider-width', `${widthPercent}vw`);
    this.element.style.setProperty('--slider-height', `${heightPercent}vh`);
    this.header.element.classList.add('sliderHeader');
    this.footer.element.classList.add('sliderFooter');
    this.header.setWidget(this.titleLabel, 3);
    const container = this.add(new Panel(h('div', { class: 'sliderMainCantainer' })));
    container.add(new Panel(h('div', { class: 'sliderOuterHeader' }))).add(this.header);
    container.add(this.content);
    container.add(new Panel(h('div', { class: 'sliderOuterFooter' }))).add(this.footer);
    this.element.append(createCloseButton(() => this.hide(), { class: 'closing-cross rightCloseBtn' }));
  }

  setTitle(text: string, style = ''): void {
    this.titleLabel.textContent = text;
    this.titleLabel.className = style;
    this.element.ariaLabel = text;
  }

  setContent(part: WidgetLike): void {
    this.content.clear();
    this.content.add(widgetOf(part));
  }

  override show(): void {
    this.slide(true);
    super.show();
  }

  override hide(): void {
    if (!this.isShowing) return;
    const out = this.slide(false);
    const motions = this.element.getAnimations().map(({ finished }) => finished);
    // It may have been shown again meanwhile.
    void Promise.allSettled(motions).then(() => this.element.classList.contains(out) && super.hide());
  }

  private slide(isIn: boolean): string {
    const style = `veltoSliderPnl-${slideNames[this.slideType]}-slide`;
    this.element.classList.toggle(`${style}In`, isIn);
    this.element.classList.toggle(`${style}Out`, !isIn);
    return `${style}Out`;
  }
}
