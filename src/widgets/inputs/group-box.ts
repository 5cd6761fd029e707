import { equalsIgnoreCase, VeltoGlobal } from '../../base/index.ts';
import { h, widgetOf, Widget, type WidgetLike } from '../../kit/index.ts';
import { suiteAddress } from '../../net/index.ts';
import './inputs.css';

/** A list whose groups of rows stand in group boxes. A box tells it when the user opens or closes the group. */
export interface GroupBoxOwner {
  /** Whether the list wants to be told. */
  allowsGroupSelection: boolean;
  updateGroupSubForm(label: string): void;
  closeGroupSubForm(label: string): void;
}

export interface GroupBoxSettings {
  label: string;
  /** Part that the box opens and closes. Without it, the box is only a header. */
  content?: WidgetLike;
  /** Element that the header shows in place of the label. */
  extra?: WidgetLike;
  /** Address of the group's picture. */
  image?: string;
  /** Whether the content is a sub-form. */
  subForm?: boolean;
  owner?: GroupBoxOwner;
  /** End of the id of the page container that holds the box. */
  containerId?: string;
}

/** Style classes of outer panel, label, content panel, header and toggle. */
const styles = {
  plain: ['', 'groupBxHeaderLbl', 'groupBoxVPnl', 'groupBoxHeaderPnl', 'groupBxTgglBtn'],
  subForm: ['subFormGroupBox', 'subFormGroupBxHeaderLbl', 'subFormGroupBoxVPnl', 'subFormGroupBoxHeaderPnl', 'subFormToggleBtn'], // prettier-ignore
  owned: ['subFormMainGroupBox', 'subFormGroupBxHeaderLbl', 'subFormGroupBoxVPnl', 'subFormMainGroupBoxHeaderPnl', 'subFormToggleBtn'], // prettier-ignore
} as const;

/** Calls a function that the page may have on its window. */
const callPage = (name: string) => (window as unknown as Record<string, (() => void) | undefined>)[name]?.();

/** A part of a form that opens and closes under its header. It is closed at first. */
export class VeltoGroupBox extends Widget {
  private readonly panel: HTMLElement;
  private readonly header: HTMLElement;
  private readonly toggle: HTMLButtonElement;
  private readonly content: HTMLElement | undefined;
  private isOpen = false;

  constructor(private readonly settings: GroupBoxSettings) {
    const { label, content, extra, image, subForm, owner } = settings;
    const [outer, labelStyle, panelStyle, headerStyle, toggleStyle] =
      styles[owner ? 'owned' : subForm ? 'subForm' : 'plain'];
    super(h('div', { id: label, class: `veltoGroupBox ${outer}` }));
    const labelElement = extra ? widgetOf(extra).element : h('span', { class: labelStyle }, label);
    const toggleClass = `groupToggle ${toggleStyle}`;
    this.toggle = h('button', { type: 'button', class: toggleClass, 'aria-label': label, 'aria-expanded': 'false' });
    this.header = h('div', { class: `groupHeader ${headerStyle}` }, labelElement, this.toggle);
    if (image && label) this.header.prepend(h('img', { class: 'grpSubFormImage', src: suiteAddress(image), alt: '' }));
    this.panel = h('div', { class: panelStyle }, this.header);
    this.element.append(this.panel);
    if (!content) return;
    const contentWidget = widgetOf(content);
    const containerStyle = subForm ? 'grpBoxfreeFormContents' : 'grpBoxfreeFormContents groupContainer';
    this.content = h('div', { class: containerStyle, hidden: true }, contentWidget.element);
    this.panel.append(this.content);
    this.onDispose(() => contentWidget.dispose());
    this.header.addEventListener('click', ({ target }) => {
      // The element in place of the label handles its own clicks.
      if (!extra || !labelElement.contains(target as Node)) this.open = !this.open;
    });
  }

  get open(): boolean {
    return this.isOpen;
  }
  set open(open: boolean) {
    if (!this.content) return;
    this.isOpen = open;
    this.content.hidden = !open;
    this.toggle.ariaExpanded = String(open);
    const { label, subForm, owner } = this.settings;
    // The content of a sub-form is its own header.
    if (subForm && !owner) this.header.hidden = open;
    this.header.style.cssText = this.headerStyle();
    if (open) this.paintScreen();
    if (owner?.allowsGroupSelection) owner[open ? 'updateGroupSubForm' : 'closeGroupSubForm'](label);
    // Maps in the box had no size while they were hidden.
    if (open) ['refreshMap', 'refreshBipolarMap'].forEach(callPage);
  }

  private get isMobile(): boolean {
    return equalsIgnoreCase(VeltoGlobal.getInstance().callerInterface, 'MOBILE');
  }

  private headerStyle(): string {
    const { subForm, owner } = this.settings;
    const selected = this.panel.className.includes('subFormGroup-selected');
    const ground = (colour: string) => `background-color: ${selected ? 'transparent !important' : colour};`;
    if (!this.isOpen) return ground('#fff');
    const corners = 'border-bottom-left-radius: 0px;border-bottom-right-radius: 0px;';
    if (subForm && !owner) return corners + ground('#fbfbfb');
    if (this.isMobile) return `${corners}background-color: #F7F8FA;`;
    return owner ? corners : `${corners}background-color: transparent;`;
  }

  private paintScreen(): void {
    const container = document.getElementById(`main-flow-container_${this.settings.containerId}`);
    if (container?.parentElement)
      container.parentElement.style.backgroundColor = this.isMobile ? '#F7F8FA' : 'transparent';
  }
}

/** Closes all group boxes of a form when the named one is open, and opens all when it is closed. */
export function expandCollapsGrpBox(label: string, boxes: readonly VeltoGroupBox[]): void {
  const named = boxes.findLast(({ element }) => equalsIgnoreCase(element.id.trim(), label.trim()));
  const open = named ? !named.open : false;
  for (const box of boxes) box.open = open;
}
