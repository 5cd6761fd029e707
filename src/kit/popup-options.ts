import { h, icon } from './elements.ts';
import { VeltoPopupPanel } from './popup.ts';
import { Panel } from './widget.ts';

/** One option of a menu. */
export interface Choice {
  title: string;
  /** Runs after the menu has closed. */
  run(): unknown;
  /** Path of a picture in front of the title, as `icon()` draws it. */
  picture?: string;
  /** Address of a picture on the server, which is shown at the end of the row. */
  image?: string;
  /** Path of a picture behind the title, which marks the current option. */
  mark?: string;
  isDisabled?: boolean;
  /** Id of its button, where the suite's pages look for one. */
  id?: string;
}

const drawImage = (src: string) =>
  h('img', { src, alt: '', onerror: ({ target }: Event) => (target as Element).remove() });

/** A menu. `offerOptions` of `src/widgets` opens one in a single call. */
export class PopupOptions extends VeltoPopupPanel {
  title = '';
  private readonly choices: Choice[] = [];
  readonly list = new Panel(h('div', { class: 'option-list' }));

  constructor(private readonly onChoice: (choice: Choice) => void) {
    super();
    this.setContent(this.list);
  }

  put(...choices: Choice[]): void {
    this.choices.push(...choices);
    this.updateCont();
  }

  /** Builds the list anew. */
  updateCont(): void {
    const heading = this.title ? [h('div', { class: 'option-title' }, this.title)] : [];
    const options = this.choices.map((choice) => {
      const { title, picture, image, mark, isDisabled, id = `PopupOptions_updateCont_${title}` } = choice;
      const attributes = {
        type: 'button',
        class: 'optionLabel',
        id,
        disabled: isDisabled,
        'aria-current': mark && 'true',
        onclick: () => this.onChoice(choice),
      };
      const draw = (path?: string) => (path ? [icon(path)] : []);
      return h('button', attributes, ...draw(picture), title, ...(image ? [drawImage(image)] : []), ...draw(mark));
    });
    this.list.element.replaceChildren(...heading, ...options);
  }
}
