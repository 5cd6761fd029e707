import { mdiCheck, mdiSort, mdiSortAscending, mdiSortDescending } from '@mdi/js';
import { h, icon, Widget, type Choice } from '../../kit/index.ts';
import { offerOptions, SuggestBox } from '../../widgets/index.ts';
import type { FeedQuestion } from './feed-answer.ts';
import { mainForm, type VeltoHomePage } from './home-page.ts';

/** The server is asked when no further letter came for this many milliseconds. */
const pause = 300;
/** Fewer letters fit too many records of a large company. The server is asked for them only on Enter. */
const leastLetters = 3;

const pictureOf = ({ ascending }: FeedQuestion) => (ascending ? mdiSortAscending : mdiSortDescending);

/** Searches the records while the user types, and sorts them. */
export class FeedSearch extends Widget {
  private readonly box = h('input', {
    type: 'search',
    class: 'searchboxinput',
    placeholder: 'Search',
    'aria-label': 'Search',
    enterkeyhint: 'search',
    autocomplete: 'off',
    dir: 'auto',
  });
  private readonly sortButton = h('button', { type: 'button', class: 'feed-sort', onclick: () => this.offerSorting() });
  private readonly hint = h('p', { class: 'feed-hint', role: 'status', hidden: true }, 'Go on typing, or press Enter.');
  private timer = 0;

  constructor(private readonly page: VeltoHomePage) {
    super(h('form', { class: 'feed-search', role: 'search' }));
    this.element.append(h('div', { class: 'searchboxform' }, this.box), this.sortButton, this.hint);
    this.box.addEventListener('input', () => {
      clearTimeout(this.timer);
      this.hint.hidden = true;
      if (page.isHere) this.search();
      else this.timer = window.setTimeout(() => this.searchOrWait(), pause);
    });
    this.box.addEventListener('change', () => void page.keepSearch(this.box.value));
    this.box.addEventListener('focus', () => this.offerSearches(), { once: true });
    this.element.addEventListener('submit', (event) => {
      event.preventDefault();
      if (page.isWaiting) return page.askForArgument();
      this.search();
      // On a phone the keyboard hides half of what was found.
      this.box.blur();
    });
    this.onDispose(() => clearTimeout(this.timer));
    this.onDispose(page.events.on('change', () => this.show()));
    this.show();
  }

  /** Offers earlier searches while the box is empty. Later the suggestions would cover the search results. */
  private offerSearches(): void {
    const suggestions = new SuggestBox<string>(this.box, {
      minLength: 0,
      nothing: '',
      find: async () => (this.box.value ? [] : this.page.findTopSearches()),
      draw: (search) => [search],
      pick: (search) => this.searchFor(search),
    });
    this.onDispose(() => suggestions.dispose());
  }

  focus(): void {
    this.box.focus();
  }

  /** Buttons that other features bring stand between the box and the order. */
  addTools(tools: readonly HTMLElement[], lines: readonly HTMLElement[]): void {
    this.sortButton.before(...tools);
    this.element.append(...lines);
  }

  /** Searches as if the user had typed it. */
  searchFor(text: string): void {
    this.box.value = text;
    this.search();
  }

  private show(): void {
    const { question, isLoading, details } = this.page;
    const { column, ascending } = question;
    this.box.classList.toggle('busy', isLoading && question.search !== '');
    this.sortButton.inert = !details.getLayout(mainForm);
    this.sortButton.replaceChildren(icon(column ? pictureOf(question) : mdiSort));
    const label = details.getField(mainForm, column)?.label;
    this.sortButton.ariaLabel = label ? `Sorted by ${label}, ${ascending ? 'ascending' : 'descending'}` : 'Sort';
  }

  private searchOrWait(): void {
    const { length } = this.box.value.trim();
    if (!length || length >= leastLetters) return this.search();
    this.hint.hidden = false;
  }

  private search(): void {
    clearTimeout(this.timer);
    this.hint.hidden = true;
    const { question, asksFirst } = this.page;
    const search = this.box.value.trim();
    if (search !== question.search || asksFirst) void this.page.viewData({ ...question, search });
  }

  /** Offers columns to sort by. The current one reverses its order; texts begin with A, others with the largest. */
  private offerSorting(): void {
    const { question, details } = this.page;
    const option = (title: string, column: string, ascending: boolean): Choice => {
      const picture = column ? pictureOf(question) : mdiCheck;
      return {
        title,
        run: () => this.page.viewData({ ...this.page.question, column, ascending }),
        mark: column === question.column ? picture : undefined,
      };
    };
    const fields = details.getLayout(mainForm)!.fields.filter(({ visible, label }) => visible && label);
    const options = fields.map(({ name, label, dataType }) =>
      option(label, name, name === question.column ? !question.ascending : dataType === 'char'),
    );
    offerOptions(this.sortButton, [option('Newest first', '', true), ...options]);
  }
}
