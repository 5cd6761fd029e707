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

/** Users who have looked at a document, whoever came last first. */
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

/** Who has looked at documents, how long, and what he did in them. */
class UsagePopup extends DialogPopup {
  private readonly heading = h('h2', { class: 'usageTitle' }, 'Loading');
  private readonly back = h('button', { type: 'button', class: 'usageBack' });
  private readonly list = h('div', { class: 'usageList' });

  constructor() {
    super({ style: 'usagePopup', glass: 'contentPluginPopupGlass' }, false);
    this.element.append(h('div', { class: 'usageHeader' }, this.back, this.heading), this.list);
    this.lead('Cancel', () => this.hide());
  }

  private lead(text: string, run: () => void): void {
    this.back.textContent = text;
    this.back.classList.toggle('viewBackButton', text !== 'Cancel');
    this.back.onclick = run;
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
        h('strong', {}, user.name),
        h('span', {}, `Run Time : ${durationText(user.total)}`),
      );
    });
    const nobody = h('p', { class: 'usageNote' }, 'Nobody has looked at it yet.');
    this.list.replaceChildren(...(rows.length ? rows : [nobody]));
  }

  private showVisits(usage: DocumentUsage, { name, visits }: UserSummary): void {
    this.heading.textContent = name;
    this.lead('Back', () => this.showUsage(usage));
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
  private docIds = '';
  private surroundings: Surroundings | null = null;
  private popup: UsagePopup | null = null;

  init(options: PluginOptions): void {
    this.docIds = options.DOC_IDS ?? '';
    this.surroundings = surroundingsOf(options);
  }

  private open(): Widget {
    const surroundings = (this.surroundings ??= surroundingsOf({}));
    const popup = (this.popup = new UsagePopup());
    popup.show();
    const parameters = { ACTION: 'GET_DOC_USAGE_DATA', DOC_IDS: `${this.docIds || 'X'},X` };
    surroundings
      .ask({ servlet: documentServlet, parameters, quiet: true })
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
