/*
 * Asks the server who has viewed a set of documents and shows the answer in a popup. The plugin
 * opens the popup first, with a note that it is loading, and fills it when the answer has been
 * read; a failure closes it and goes to the surroundings as an error. The popup has one content
 * area that holds either the list of users or the visits of one user, and the list is kept while a
 * user is shown. Whether the settings have `pictureOf` decides between two forms: newest visitor
 * first, or pictures with a search in the server's order. Subclasses of the plugin change the
 * request and the settings.
 */
import { mdiMagnify } from '@mdi/js';
import { formatDate } from '../../base/index.ts';
import { documentServlet, readUsage, type DocumentUsage, type UsageVisit } from '../../contract/index.ts';
import { h, icon, type Widget } from '../../kit/index.ts';
import { surroundingsOf, type Plugin, type PluginOptions, type Surroundings } from '../core/index.ts';
import { SizedPopup } from './sized-popup.ts';
import './usage.css';

/** Duration as a text: "2 mins 30 secs". */
export function durationText(milliseconds: number): string {
  const seconds = Math.floor(milliseconds / 1000);
  if (seconds < 60) return `${seconds} secs`;
  // Hours are split off last, so minutes and seconds are remainders: 3,725,000 ms are 3725
  // seconds, 62 minutes and 1 hour, which gives "1 hrs 2 mins 5 secs". Parts of a second are
  // dropped.
  const minutes = Math.floor(seconds / 60);
  const hours = Math.floor(minutes / 60);
  return `${hours ? `${hours} hrs ` : ''}${minutes % 60} mins ${seconds % 60} secs`;
}

/**
 * One user with the figures that `summarize` derives from his visits. A user without visits has 0
 * for both `total` and `lastStart`, and so comes last when the newest are first.
 */
interface UserSummary {
  /**
   * Name of the user's property in `DATA`; `pictureOf` receives it as the user's id.
   */
  key: string;
  name: string;
  /**
   * The last entry counts as the latest visit, so the order of this array matters.
   */
  visits: UsageVisit[];
  total: number;
  /** Start of the last visit. */
  lastStart: number;
}

/**
 * Length of a visit in milliseconds, the unit that `durationText` expects.
 */
const lengthOf = ({ START_TIME, END_TIME }: UsageVisit) => END_TIME - START_TIME;

/** Users who have viewed a document. */
const summarize = ({ DATA }: DocumentUsage): UserSummary[] =>
  Object.entries(DATA).map(([key, { NAME: name, USAGE_DATA: visits }]) => ({
    key,
    name,
    visits,
    total: visits.reduce((sum, visit) => sum + lengthOf(visit), 0),
    lastStart: visits.at(-1)?.START_TIME ?? 0,
  }));

const timeText = (at: number) => formatDate(new Date(at), 'hh:mm:ss a');

/** Throws an error with a message for the user when the answer is not whole. */
function readWholeUsage(answer: string): DocumentUsage {
  try {
    return readUsage(answer);
  } catch (error) {
    // This message reaches the user through the `catch` in `open`; the cause keeps the original
    // error.
    throw new Error('The usage came only in part. Please try again.', { cause: error });
  }
}

/** Initials of a user without a picture: the first letters of two words of his name. */
const initialsOf = (name: string) =>
  name
    .toUpperCase()
    .split(/[\s\-_:]+/)
    .filter(Boolean)
    .slice(0, 2)
    .map((part) => part.charAt(0))
    .join('');

/** A user's picture, or his initials where there is none. */
export function createPicture(address: string, name: string, style: string): HTMLElement {
  // The empty `alt` marks the picture as decoration, because the callers show the name as text as
  // well.
  const picture = h('img', { class: style, src: address, alt: '' });
  // "Maya Rao-Iyer" becomes "MR": spaces, hyphens, underscores and colons separate words, and the
  // third word is cut. `replaceWith` does nothing without a parent, so callers must put the
  // picture into an element right away.
  const initials = () =>
    picture.replaceWith(h('span', { class: `${style} initials`, 'aria-hidden': 'true' }, initialsOf(name)));
  // An image reports a failed load in a later task, so the listener is in time although `src` is
  // already set.
  picture.addEventListener('error', initials, { once: true });
  return picture;
}

/** Settings for the popup of usage. */
export interface UsageSettings {
  /** Title of the list of users; by default the document's name. */
  title?: string;
  /**
   * Returns the address of a user's picture. With pictures, the users are in the order of the server and can be
   * searched.
   */
  pictureOf?(userId: string): string;
}

/** Popup that shows which users have viewed documents, for how long, and what they did in them. */
class UsagePopup extends SizedPopup {
  private readonly back = h('button', { type: 'button' });
  private readonly heading = h('h2', { class: 'viewDocTitleLbl', id: 'veltoUsageTitle' });
  private readonly fileName = h('span', { id: 'fileName', hidden: true });
  private readonly user = h('span', { class: 'usageReader', hidden: true });
  /**
   * Holds one view at a time: the search panel with the list, or the visits of one user.
   */
  private readonly content = h('div', { class: 'viewDocContentPnl' });
  /**
   * This element outlives a look at a single user. Its rows, the effect of the search and an open
   * summary are therefore unchanged on the way back.
   */
  private readonly list = h(
    'div',
    { id: 'maincontentPanel' },
    h('p', { class: 'usageNote', role: 'status' }, 'Loading'),
  );
  private readonly search = h('input', {
    type: 'search',
    class: 'search-text-area searchTextArea',
    placeholder: 'Search users',
    'aria-label': 'Search users',
    maxlength: 60,
  });
  /**
   * Stays hidden until `showUsage` knows that there are pictures and at least one user.
   */
  private readonly searchPanel = h(
    'div',
    { class: 'searchPanel', id: 'searchPanel', hidden: true },
    h('div', { class: 'searchIconContainer' }, h('span', { class: 'searchIcon' }, icon(mdiMagnify))),
    h('div', { class: 'textareaContainer' }, this.search),
  );
  /** Total time of one user, below his row. */
  private readonly summary = h('div');
  /** The arrow that shows the summary. */
  private arrow: HTMLElement | null = null;

  constructor(private readonly settings: UsageSettings) {
    super({ style: 'viewDocPopupPnl', glass: 'viewContentPopupPnlGlass' }, 15);
    this.element.append(
      h('div', { class: 'headerPanel' }, this.back, h('div', {}, this.heading, this.fileName), this.user),
      this.content,
    );
    this.listen(this.search, 'input', () => this.filter());
    // The popup takes its accessible name from the heading, so the name follows when the heading
    // changes to a user.
    this.element.setAttribute('aria-labelledby', this.heading.id);
    this.heading.textContent = settings.title ?? 'Loading';
    this.showList();
  }

  /**
   * The constructor of `SizedPopup` calls this before the fields of this class are set, so it must
   * work from its argument alone. The height grows in steps of 70 pixels: a window of 850 gives 8
   * * 70 = 560. For low windows `setPixelSize` applies its own minimum.
   */
  protected heightIn(windowHeight: number): number {
    return Math.floor(windowHeight / 100) * 70;
  }

  /** Sets the button that leads out of the popup, or from a user back to the list. */
  private setBackButton(text: 'Cancel' | 'Back', run: () => void): void {
    this.back.textContent = text;
    this.back.className = text === 'Back' ? 'viewDocCnclLbl viewDocBackLbl' : 'viewDocCnclLbl';
    // Assigning `onclick` replaces the previous action. With added listeners, "Back" would also
    // run the "Cancel" of the list and hide the popup.
    this.back.onclick = run;
  }

  private showList(): void {
    this.setBackButton('Cancel', () => this.hide());
    this.fileName.hidden = this.user.hidden = true;
    this.content.replaceChildren(this.searchPanel, this.list);
  }

  private filter(): void {
    // An empty search text is contained in every name and shows all rows again.
    const typed = this.search.value.trim().toUpperCase();
    for (const row of this.list.children as HTMLCollectionOf<HTMLElement>)
      row.hidden = !(row.getAttribute('user_name') ?? '').toUpperCase().includes(typed);
  }

  showUsage(usage: DocumentUsage): void {
    // The default applies only where the settings have no title; an empty document name falls
    // through to "Usage".
    const { pictureOf, title = usage.DOC_NAME || 'Usage' } = this.settings;
    const users = summarize(usage);
    if (!pictureOf) users.sort((one, other) => other.lastStart - one.lastStart);
    this.heading.textContent = title;
    this.fileName.textContent = usage.DOC_NAME;
    this.searchPanel.hidden = !pictureOf || !users.length;
    const noVisits = h('p', { class: 'usageNote' }, 'Nobody has looked at it yet.');
    this.list.replaceChildren(...(users.length ? users.map((user) => this.createRow(usage, user)) : [noVisits]));
  }

  private createRow(usage: DocumentUsage, user: UserSummary): HTMLElement {
    const { key, name, total } = user;
    const { pictureOf } = this.settings;
    const label = `Total time of ${name}`;
    // The attribute `summary` holds the state that `toggleSummary` reads: "1" while the total time
    // is shown, otherwise "0".
    const arrow = h('button', {
      type: 'button',
      id: 'SUMMARYICOn',
      class: 'arrow down',
      summary: '0',
      'aria-label': label,
      'aria-expanded': 'false',
    });
    const body = h(
      'div',
      { class: 'singleFeedData' },
      h('div', { id: 'imageId' }, ...(pictureOf ? [createPicture(pictureOf(key), name, 'feedUserIcon')] : [])),
      h(
        'button',
        { type: 'button', class: 'userDetail', id: 'userDetail' },
        h('span', { class: 'userName' }, name),
        h('span', { class: 'fileName' }, usage.DOC_NAME),
        h('span', { class: 'time' }, durationText(total)),
      ),
      h('div', { class: 'mainSummaryPnl' }, arrow),
    );
    // `filter` finds the name in the attribute `USER_NAME`; HTML ignores the case of attribute
    // names.
    const row = h(
      'div',
      { class: 'mainFeedData', USER_ID: key, USER_NAME: name, TOTAL_TIME: total },
      h('div', {}, body),
    );
    // One listener serves the whole row, and the button with the user's details relies on its
    // click bubbling up to here. The arrow has no child elements, so a click on it has the arrow
    // itself as target. Clicks in the open summary do nothing.
    row.addEventListener('click', ({ target }) => {
      if (target === arrow) this.toggleSummary(row, arrow, total);
      else if (!this.summary.contains(target as Node)) this.showVisits(user);
    });
    return row;
  }

  /** Shows the total time below a row, and hides that of another one. */
  private toggleSummary(row: HTMLElement, arrow: HTMLElement, total: number): void {
    const turn = (element: HTMLElement, isOpen: boolean) => {
      element.className = `arrow ${isOpen ? 'up' : 'down'}`;
      element.setAttribute('summary', isOpen ? '1' : '0');
      element.ariaExpanded = String(isOpen);
    };
    // Must be read before the remembered arrow is turned down. That may be this same arrow, and a
    // second press would then open the summary again instead of closing it.
    const isOpen = arrow.getAttribute('summary') === '1';
    if (this.arrow) turn(this.arrow, false);
    this.arrow = arrow;
    // All rows share this one element. If row A is open and the arrow of row B is pressed, the
    // summary leaves A and is filled anew for B.
    this.summary.remove();
    if (isOpen) return;
    turn(arrow, true);
    this.summary.className = 'test';
    this.summary.replaceChildren(...runTime(total));
    row.append(this.summary);
  }

  private showVisits({ key, name, visits }: UserSummary): void {
    const { pictureOf } = this.settings;
    // Kept for the way back, since the heading shows the user's name in the meantime.
    const title = this.heading.textContent;
    this.heading.textContent = name;
    this.fileName.hidden = false;
    this.user.hidden = !pictureOf;
    if (pictureOf) this.user.replaceChildren(createPicture(pictureOf(key), name, 'viewUserIcon'));
    this.setBackButton('Back', () => {
      this.heading.textContent = title;
      this.showList();
    });
    this.content.replaceChildren(h('div', {}, ...visits.map(createVisit)));
    // The pressed row has gone, and the keyboard would begin outside the popup.
    this.back.focus();
  }
}

const runTime = (length: number): HTMLElement[] => [
  h('span', { class: 'timeLbl' }, 'Run Time :'),
  h('span', { class: 'dateLbl' }, durationText(length)),
];

function createVisit(visit: UsageVisit): HTMLElement {
  const { START_TIME: start, END_TIME: end, ACTIVITIES = [] } = visit;
  const activities = ACTIVITIES.map((activity) => {
    // An activity is a text such as "start:60000": a name, a colon and a time in milliseconds. The
    // name gets a capital letter, here "Start".
    const [activityName = '', at = ''] = activity.split(':');
    return h('li', {}, `${activityName.charAt(0).toUpperCase()}${activityName.slice(1)}  ${timeText(Number(at))}`);
  });
  return h(
    'div',
    { class: 'docDetailPnl' },
    h(
      'div',
      {},
      h('span', { class: 'timeLbl' }, `${timeText(start)} to ${timeText(end)}`),
      h('span', { class: 'dateLbl' }, formatDate(new Date(start), 'dd-MM-yyyy')),
    ),
    h('div', {}, ...runTime(lengthOf(visit))),
    ...(activities.length ? [h('details', {}, h('summary', {}, 'Activities'), h('ul', {}, ...activities))] : []),
  );
}

/** Shows the usage of the documents in the option `DOC_IDS`. */
export class VeltoUsagePlugin implements Plugin {
  protected docIds = '';
  private surroundings: Surroundings | null = null;
  /**
   * The popup opened last, which is the one that `dispose` ends.
   */
  private popup: UsagePopup | null = null;

  init(options: PluginOptions): void {
    this.docIds = options.DOC_IDS ?? '';
    this.surroundings = surroundingsOf(options);
  }

  /** Parameters of the request. The server expects the additional id "X" after those of the documents. */
  protected get question(): Record<string, string> {
    // "D1,D2" is sent as "D1,D2,X", and no ids at all as "X,X".
    return { ACTION: 'GET_DOC_USAGE_DATA', DOC_IDS: `${this.docIds || 'X'},X` };
  }
  /**
   * Called at each opening, before the popup is built. Empty settings mean the document's name as
   * title, no pictures and no search.
   */
  protected settingsFor(_surroundings: Surroundings): UsageSettings {
    return {};
  }

  private open(): Widget {
    // Without a call of `init`, surroundings are made from empty options and kept for later
    // openings.
    const surroundings = (this.surroundings ??= surroundingsOf({}));
    const popup = (this.popup = new UsagePopup(this.settingsFor(surroundings)));
    popup.show();
    // The popup may be disposed before the answer comes; the answer is then dropped unread. The
    // `catch` covers a failed request as well as an answer that cannot be read or shown.
    surroundings
      .ask({ servlet: documentServlet, parameters: this.question, quiet: true })
      .then((answer) => popup.disposed || popup.showUsage(readWholeUsage(answer)))
      .catch((error) => {
        // Otherwise the popup would stay open with its loading note behind the error.
        popup.hide();
        surroundings.showError(error);
      });
    return popup;
  }

  /**
   * Adding, editing and viewing lead to the same display. Each call builds a new popup and asks
   * the server again.
   */
  getAddUI(): Widget {
    return this.open();
  }
  getEditUI(): Widget | null {
    return this.open();
  }
  getViewUI(): Widget | null {
    return this.open();
  }
  /**
   * Usage is only displayed here, so these methods of the interface have nothing to do.
   */
  setOffline(): void {}
  addHandler(): void {}
  setPluginData(): void {}
  dispose(): void {
    this.popup?.dispose();
  }
}
