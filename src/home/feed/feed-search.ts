import { mdiCheck, mdiSort, mdiSortAscending, mdiSortDescending } from '@mdi/js';
import { h, icon, Widget, type Choice } from '../../kit/index.ts';
import { offerOptions, SuggestBox } from '../../widgets/index.ts';
import type { FeedQuestion } from './feed-answer.ts';
import { mainForm, type VeltoHomePage } from './home-page.ts';

/** Milliseconds after the last typed letter until the server is asked. */
const typingPause = 300;
/**
 * Number of letters for which the server is asked without Enter. Fewer would find too many of a large company's
 * records.
 */
const minLetters = 3;

const pictureOf = ({ ascending }: FeedQuestion) => (ascending ? mdiSortAscending : mdiSortDescending);

/** The feed's search box, which searches while the user types, and its sort button. */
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
      if (page.isAllOnDevice) this.search();
      else this.timer = window.setTimeout(() => this.searchOrWait(), typingPause);
    });
    this.box.addEventListener('change', () => void page.keepSearch(this.box.value));
    this.box.addEventListener('focus', () => this.offerSearches(), { once: true });
    this.element.addEventListener('submit', (event) => {
      event.preventDefault();
      if (page.needsInput) return page.askForArgument();
      this.search();
      // Closes a phone's keyboard, which hides half of what was found.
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
      emptyText: '',
      find: async () => (this.box.value ? [] : this.page.findTopSearches()),
      draw: (search) => [search],
      pick: (search) => this.searchFor(search),
    });
    this.onDispose(() => suggestions.dispose());
  }

  focus(): void {
    this.box.focus();
  }

  /** Adds other features' buttons before the sort button, and their elements below the search box. */
  addTools(tools: readonly HTMLElement[], elementsBelow: readonly HTMLElement[]): void {
    this.sortButton.before(...tools);
    this.element.append(...elementsBelow);
  }

  /** Searches for a text as if the user had typed it. */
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

  /** Searches, or asks for more letters if there are too few. */
  private searchOrWait(): void {
    const { length } = this.box.value.trim();
    if (!length || length >= minLetters) return this.search();
    this.hint.hidden = false;
  }

  private search(): void {
    clearTimeout(this.timer);
    this.hint.hidden = true;
    const { question, needsSearch } = this.page;
    const search = this.box.value.trim();
    if (search !== question.search || needsSearch) void this.page.viewData({ ...question, search });
  }

  /**
   * Offers the columns to sort by. Texts begin with A, numbers and dates with the largest. Choosing the current column
   * reverses its order.
   */
  private offerSorting(): void {
    const { question, details } = this.page;
    const option = (title: string, column: string, ascending: boolean): Choice => {
      const picture = column ? pictureOf(question) : mdiCheck;
      return {
        title,
        run: () => this.page.sort(column, ascending),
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
