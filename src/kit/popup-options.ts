import { h } from './elements.ts';
import { VeltoPopupPanel } from './popup.ts';
import { Panel } from './widget.ts';

/** Options to choose from. */
export class PopupOptions extends VeltoPopupPanel {
  /** Option texts in the order in which they show. */
  options: string[] = [];
  /** Further style names by option. */
  readonly optionStyles = new Map<string, string>();
  readonly values = new Map<string, unknown>();
  containerStyle = '';
  labelStyle = 'optionLabel';
  title = '';
  private readonly list = new Panel(h('div'));

  constructor(private readonly onChoice: (option: string, value: unknown) => void) {
    super();
    this.setContent(this.list);
  }

  put(option: string, value: unknown): void {
    this.values.set(option, value);
    this.updateCont();
  }

  /** Builds the list anew. */
  updateCont(): void {
    const heading = this.title ? [h('div', { class: 'option-title' }, this.title)] : [];
    const options = this.options.map((option) => {
      const style = `${this.labelStyle} ${this.optionStyles.get(option) ?? ''}`;
      const choose = () => this.onChoice(option, this.values.get(option));
      const id = `PopupOptions_updateCont_${option}`;
      return h(
        'div',
        { class: this.containerStyle },
        h('button', { type: 'button', id, class: style, onclick: choose }, option),
      );
    });
    this.list.element.replaceChildren(...heading, ...options);
  }
}
