import { formatDate } from '../../base/index.ts';
import { documentServlet, type DocumentUsage, type UsageVisit } from '../../contract/index.ts';
import { DialogPopup, h, type Widget } from '../../kit/index.ts';
import { surroundingsOf, type Plugin, type PluginOptions, type Surroundings } from '../core/index.ts';
import './usage.css';

/** How long somebody has looked, in words: "2 mins 30 secs". */
export function durationText(milliseconds: number): string {
  const seconds = Math.floor(milliseconds / 1000);
  if (seconds < 60) return `${seconds} secs`;
  const minutes = Math.floor(seconds / 60);
  const hours = Math.floor(minutes / 60);
  return `${hours ? `${hours} hrs ` : ''}${minutes % 60} mins ${seconds % 60} secs`;
}

interface UserSummary {
  key: string;
  name: string;
  visits: UsageVisit[];
  total: number;
  /** Start of the last visit. */
  last: number;
}

const lengthOf = ({ START_TIME, END_TIME }: UsageVisit) => END_TIME - START_TIME;

/** Users who have viewed a document, with the latest first. */
export const summarize = ({ DATA }: DocumentUsage): UserSummary[] =>
  Object.entries(DATA)
    .map(([key, { NAME: name, USAGE_DATA: visits }]) => ({
      key,
      name,
      visits,
      total: visits.reduce((sum, visit) => sum + lengthOf(visit), 0),
      last: visits.at(-1)?.START_TIME ?? 0,
    }))
    .sort((one, other) => other.last - one.last);

const time = (at: number) => formatDate(new Date(at), 'hh:mm:ss a');

/** Two letters of a name, for a user without a picture. */
const initialsOf = (name: string) =>
  name
    .toUpperCase()
    .split(/[\s\-_:]+/)
    .filter(Boolean)
    .slice(0, 2)
    .map((part) => part.charAt(0))
    .join('');

/** A user's picture, or his initials where there is none. */
export function createPicture(address: string, name: string): HTMLElement {
  const picture = h('img', { class: 'usagePicture', src: address, alt: '' });
  const initials = () =>
    picture.replaceWith(h('span', { class: 'usagePicture', 'aria-hidden': 'true' }, initialsOf(name)));
  picture.addEventListener('error', initials, { once: true });
  return picture;
}

/** Popup that shows who has viewed documents, for how long, and what he did in them. */
class UsagePopup extends DialogPopup {
  private readonly heading = h('h2', { class: 'usageTitle' }, 'Loading');
  private readonly back = h('button', { type: 'button', class: 'usageBack' });
  private readonly list = h('div', { class: 'usageList' });
  private readonly search = h('input', {
    type: 'search',
    class: 'usageSearch',
    placeholder: 'Search users',
    'aria-label': 'Search users',
    maxlength: 60,
    hidden: true,
  });

  /** With `pictureOf`, the popup shows the users' pictures and a search box, for long lists. */
  constructor(private readonly pictureOf?: (userId: string) => string) {
    super({ style: 'usagePopup', glass: 'contentPluginPopupGlass' }, false);
    this.element.append(h('div', { class: 'usageHeader' }, this.back, this.heading), this.search, this.list);
    this.listen(this.search, 'input', () => this.filter());
    this.lead('Cancel', () => this.hide());
  }

  private lead(text: string, run: () => void): void {
    this.back.textContent = text;
    this.back.classList.toggle('viewBackButton', text !== 'Cancel');
    this.back.onclick = run;
  }

  private filter(): void {
    const typed = this.search.value.trim().toUpperCase();
    for (const row of this.list.querySelectorAll<HTMLElement>('.usageUser'))
      row.hidden = !(row.getAttribute('user_name') ?? '').toUpperCase().includes(typed);
  }

  showUsage(usage: DocumentUsage): void {
    const users = summarize(usage);
    this.heading.textContent = usage.DOC_NAME || 'Usage';
    this.lead('Cancel', () => this.hide());
    const rows = users.map((user) => {
      const attributes = { USER_ID: user.key, USER_NAME: user.name, TOTAL_TIME: user.total };
      return h(
        'button',
        { type: 'button', class: 'usageUser', ...attributes, onclick: () => this.showVisits(usage, user) },
        ...(this.pictureOf ? [createPicture(this.pictureOf(user.key), user.name)] : []),
        h('strong', {}, user.name),
        h('span', {}, `Run Time : ${durationText(user.total)}`),
      );
    });
    const nobody = h('p', { class: 'usageNote' }, 'Nobody has looked at it yet.');
    this.list.replaceChildren(...(rows.length ? rows : [nobody]));
    this.search.hidden = !this.pictureOf || !rows.length;
    this.filter();
  }

  private showVisits(usage: DocumentUsage, { name, visits }: UserSummary): void {
    this.heading.textContent = name;
    this.lead('Back', () => this.showUsage(usage));
    this.search.hidden = true;
    this.list.replaceChildren(
      ...visits.map((visit) => {
        const activities = (visit.ACTIVITIES ?? []).map((activity) => {
          const [what = '', at = ''] = activity.split(':');
          return h('li', {}, `${what.charAt(0).toUpperCase()}${what.slice(1)}  ${time(Number(at))}`);
        });
        return h(
          'div',
          { class: 'docDetailPnl' },
          h('strong', {}, `${time(visit.START_TIME)} to ${time(visit.END_TIME)}`),
          h('span', {}, formatDate(new Date(visit.START_TIME), 'dd-MM-yyyy')),
          h('span', {}, `Run Time : ${durationText(lengthOf(visit))}`),
          ...(activities.length ? [h('details', {}, h('summary', {}, 'Activities'), h('ul', {}, ...activities))] : []),
        );
      }),
    );
  }
}

/** Shows the usage of the documents that the options name. */
export class VeltoUsagePlugin implements Plugin {
  protected docIds = '';
  private surroundings: Surroundings | null = null;
  private popup: UsagePopup | null = null;

  init(options: PluginOptions): void {
    this.docIds = options.DOC_IDS ?? '';
    this.surroundings = surroundingsOf(options);
  }

  protected get question(): Record<string, string> {
    return { ACTION: 'GET_DOC_USAGE_DATA', DOC_IDS: `${this.docIds || 'X'},X` };
  }
  /** Address of a user's picture, where the users are shown with one. */
  protected pictureOf?(userId: string, surroundings: Surroundings): string;

  private open(): Widget {
    const surroundings = (this.surroundings ??= surroundingsOf({}));
    const pictureOf = this.pictureOf && ((userId: string) => this.pictureOf!(userId, surroundings));
    const popup = (this.popup = new UsagePopup(pictureOf));
    popup.show();
    surroundings
      .ask({ servlet: documentServlet, parameters: this.question, quiet: true })
      .then((answer) => popup.disposed || popup.showUsage(JSON.parse(answer) as DocumentUsage))
      .catch((error) => {
        popup.hide();
        surroundings.tell(error);
      });
    return popup;
  }

  getAddUI = (): Widget => this.open();
  getEditUI = (): Widget => this.open();
  getViewUI = (): Widget => this.open();
  setOffline(): void {}
  addHandler(): void {}
  setPluginData(): void {}
  dispose(): void {
    this.popup?.dispose();
  }
}
