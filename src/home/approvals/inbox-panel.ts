/*
 * Lists the entries that wait for a signature, with a search field, a filter, and a button that
 * counts and reloads them. The inbox object owns the entries and filters; the panel passes changes
 * to it and draws again when its answer reports a change. Rows are kept by entry between drawings,
 * so an unchanged list is left alone in the page. An entry opens from its row, from the row's
 * menu, or by a reference id, which reloads the list first.
 */
import { mdiDotsVertical, mdiFilter, mdiFilterOutline } from '@mdi/js';
import { debugLog, messageOf, screenRegistry, VeltoGlobal, type AppScreen } from '../../base/index.ts';
import { type InboxEntry, MenuEntry, type SignKind } from '../../contract/index.ts';
import { h, icon, VeltoAlertBox, Widget } from '../../kit/index.ts';
import { sheets } from '../../styles/index.ts';
import { AnswerNote, offerOptions, WallToWallPanel, type NoteParts } from '../../widgets/index.ts';
import '../feed/feed.css';
import { menuPicture } from '../menu/menu-picture.ts';
import { VeltoWorkflowFilter } from './inbox-filter.ts';
import { noFilters, inbox, keyOf } from './inbox.ts';
import { openApproval } from './sign-detail.ts';
import './approvals.css';

/** Screen with the entries that wait for the user's signature. */
export class VeltoWorkflowPanel extends WallToWallPanel {
  override readonly screenKey = 'M_Workflow';
  private readonly inbox = inbox();
  /**
   * One element for each entry, by `keyOf`. `draw` compares rows by identity, so the same entry
   * has to get the same element every time.
   */
  private readonly rows = new Map<string, HTMLElement>();
  private readonly list = h('ul', { class: 'workflow-rows' });
  private readonly note = new AnswerNote(this.inbox.answer, {
    name: 'The inbox',
    describe: () => this.describeEmptyList(),
  });
  private readonly search = h('input', {
    type: 'search',
    class: 'searchboxinput',
    placeholder: 'Search',
    'aria-label': 'Search',
    autocomplete: 'off',
    enterkeyhint: 'search',
    dir: 'auto',
  });
  private readonly filterButton = h('button', { type: 'button', 'aria-label': 'Filter Inbox' });
  private readonly refreshIcon = h('span', { class: 'refreshIcon', 'aria-hidden': 'true' });
  private readonly count = h('span', { id: 'countWorkflow-label', class: 'count-badge', title: 'workflows' });

  constructor() {
    super('Inbox');
    // A style sheet that fails to load is only logged, and the inbox opens without it.
    sheets.BoxedFieldsSheet.ensureInjected().catch((error) => debugLog(messageOf(error)));
    this.element.classList.add('FeedPanel');
    const { search, filterButton } = this;
    // The filters live in the inbox and can be older than this panel, so the field starts with the
    // text that is in force.
    search.value = this.inbox.filters.text;
    search.addEventListener('input', () => this.inbox.setFilters({ text: search.value.trim() }));
    filterButton.addEventListener('click', () => new VeltoWorkflowFilter(this.inbox).show());
    const bar = h(
      'form',
      { class: 'feed-search', role: 'search', id: 'optionsPanel_searchWidg' },
      h('div', { class: 'searchboxform' }, search),
      filterButton,
    );
    // Enter closes a phone's keyboard, which hides half of what was found.
    bar.addEventListener('submit', (event) => {
      event.preventDefault();
      search.blur();
    });
    this.addSubHeader(bar);
    for (const part of [this.note, new Widget(this.list)]) this.addToContent(part);
    this.setFooter(this.getFooterPanel());
    this.onDispose(this.inbox.answer.events.on('change', () => this.draw()));
  }

  override enter(): void {
    super.enter();
    // Takes the place of the home screen only if there is none yet.
    VeltoGlobal.getInstance().homeScreen ??= this;
    // Shows what the inbox already holds, so the user need not look at an empty screen until the
    // reload has answered.
    this.draw();
    void this.inbox.answer.reload();
  }

  /** A button with the number of entries, which reloads them. */
  private getFooterPanel(): HTMLElement {
    const refresh = () => void this.inbox.answer.reload();
    return h(
      'button',
      { type: 'button', class: 'workflow-count', title: 'Refresh', onclick: refresh },
      this.refreshIcon,
      this.count,
      'waiting',
    );
  }

  private draw(): void {
    const { entries, visibleEntries, filters } = this.inbox;
    // The search text is left out, since the user can see it in its own field; the button tells
    // only of filters that are hidden in the popup.
    const isFiltered = [filters.groups.length, filters.sender, filters.from, filters.until].some(Boolean);
    this.filterButton.replaceChildren(icon(isFiltered ? mdiFilter : mdiFilterOutline));
    this.filterButton.ariaPressed = String(isFiltered);
    // Counts what the list shows, not all that waits: with 5 entries of which 2 pass the filters,
    // it says 2.
    this.count.textContent = String(visibleEntries.length);
    this.refreshIcon.classList.toggle('feed-turning', this.inbox.answer.isLoading);
    // Built from all entries, not just the visible ones. A row that a filter hides stays in the
    // map and comes back as the same element; only entries that have left the inbox lose theirs.
    const keys = new Set(entries.map(keyOf));
    for (const key of this.rows.keys()) if (!keys.has(key)) this.rows.delete(key);
    const rows = visibleEntries.map((entry) => this.rowOf(entry));
    const isSame =
      rows.length === this.list.childElementCount && rows.every((row, at) => row === this.list.children[at]);
    // Replacing equal rows would lose the focus and the press of a button.
    if (!isSame) this.list.replaceChildren(...rows);
  }

  /** The message in place of the rows, if there are none. */
  private describeEmptyList(): NoteParts {
    // Three cases: an empty inbox, rows to show and thus no message, and entries that are all
    // filtered out, which brings a button to show them again.
    const { entries, visibleEntries } = this.inbox;
    if (!entries.length) return ['Nothing waits for you.'];
    if (visibleEntries.length) return [];
    const showAll = () => {
      // Clearing the field from a script fires no `input` event, so the filters have to be reset
      // as well.
      this.search.value = '';
      this.inbox.setFilters(noFilters);
    };
    return ['None of them is what you are looking for.', h('button', { type: 'button', onclick: showAll }, 'Show all')];
  }

  private rowOf(entry: InboxEntry): HTMLElement {
    const key = keyOf(entry);
    const existingRow = this.rows.get(key);
    // Keeps the element and with it the texts of its first drawing.
    if (existingRow) return existingRow;
    const { refId, label, title, sender, createDate } = entry;
    const picture = menuPicture(MenuEntry.of({ title: label, imageFileName: entry.menuImage }));
    const open = () => openApproval(entry, this);
    const more = h(
      'button',
      {
        type: 'button',
        class: 'workflow-more',
        'aria-label': `Decide on ${refId}`,
        // `more` is named inside its own initialiser. That works because the handler runs on a
        // click, when the constant has long been set.
        onclick: () => this.offerDecisions(entry, more),
      },
      icon(mdiDotsVertical),
    );
    const row = h(
      'li',
      {},
      h(
        'button',
        { type: 'button', class: 'menu-row', onclick: open },
        picture,
        h(
          'span',
          { class: 'menu-row-text' },
          h('b', {}, sender || label || refId),
          h('span', {}, title),
          h('span', { class: 'menu-row-more' }, [label, refId, createDate].filter(Boolean).join(' · ')),
        ),
      ),
      more,
    );
    this.rows.set(key, row);
    return row;
  }

  /** Offers to approve or reject an entry without opening it first. */
  private offerDecisions(entry: InboxEntry, anchor: Element): void {
    // The kind goes along to `openApproval`, which is the difference from a tap on the row.
    const choice = (title: string, kind: SignKind) => ({ title, run: () => openApproval(entry, this, kind) });
    offerOptions(anchor, [choice('Approve', 'S'), choice('Reject', 'R')]);
  }

  /** Opens an entry by its reference id, for a notification or a path. */
  async openEntry(refId: string): Promise<void> {
    // The entry may be newer than the loaded list, so the list is fetched before the search. The
    // entries are read after the wait, not before it.
    await this.inbox.answer.reload();
    const { entries, answer } = this.inbox;
    const entry = entries.find((one) => one.refId === refId);
    if (entry) openApproval(entry, this);
    // If the inbox could not be loaded, its own note says so.
    else if (answer.failure === null) await VeltoAlertBox.getInstance().showAlert(`${refId} no longer waits for you.`);
  }
}

/** Opens the session's inbox and, if there is a reference id, its entry. */
export function openInbox(_title: string, refId = ''): AppScreen {
  // A panel that is still registered is used again, with its rows and its search field; otherwise
  // a new one is made.
  const alive = screenRegistry.get('M_Workflow');
  const panel = alive instanceof VeltoWorkflowPanel ? alive : new VeltoWorkflowPanel();
  // Not awaited, so the panel is returned at once and the entry opens when the list has come. An
  // error on the way is logged, as no caller is left to catch it.
  if (refId) void panel.openEntry(refId).catch((error) => debugLog(messageOf(error)));
  return panel;
}
