import { exportToWindow, formatDate, messageOf, writeLog } from '../../base/index.ts';
import { expectContent, readViewings, SuiteFailure, type Viewing } from '../../contract/index.ts';
import { h } from '../../kit/index.ts';
import { commonIcon } from '../../styles/icons/index.ts';
import { contentTypeOf, contentTypeText, type ContentType } from '../core/index.ts';
import './usage.css';
import { createPicture } from './usage-plugin.ts';

/** Gives the address of a user's picture. */
type PictureAddress = (userId: string) => string;

const eventNames: Record<string, string> = {
  end: 'Stop', start: 'Start', pause: 'Pause', forward: 'Forward', backward: 'Backward',
}; // prettier-ignore

/** Style classes of the icons for content types. */
const symbols: Partial<Record<ContentType, string>> = {
  PDF: 'docPdf',
  VIDEO: 'docVideo',
  IMAGE: 'docImage',
  ZIP: 'docZip',
};

const timeOf = (at: number) => formatDate(new Date(at), 'h:mm:ss a');

/** Duration as a text. The point separates minutes and seconds: "2.5 min" are 125 seconds. */
function lengthText(milliseconds: number): string {
  const seconds = Math.trunc(milliseconds / 1000);
  return seconds < 60 ? `${seconds} sec` : `${Math.floor(seconds / 60)}.${seconds % 60} min`;
}

/** The user's actions in a film or an archive, a line for each. */
function createEvents({ DETAIL_USAGE_DATA: events = {} }: Viewing): HTMLElement[] {
  const lines = Object.values(events).flatMap((event) =>
    Object.entries(event).map(([name, at]) => {
      const label = eventNames[name.toLowerCase()] ?? name;
      return h('li', {}, `${label}: ${timeOf(Number(at) || 0)}`);
    }),
  );
  return lines.length ? [h('ul', { class: 'usageEvents' }, ...lines)] : [];
}

function createRow(viewing: Viewing, pictureOf: PictureAddress): HTMLElement {
  const { USER_NAME: name, DOC_NAME: title, START_TIME: start, END_TIME: end, TOTAL_TIME: total } = viewing;
  const type = contentTypeOf(viewing.FILE_TYPE);
  const events = type === 'ZIP' || type === 'VIDEO' ? createEvents(viewing) : [];
  const style = (type && symbols[type]) ?? '';
  const symbol = h('img', { class: style, src: commonIcon(type).uri, alt: type ? contentTypeText(type) : '' });
  const lines = [
    h(
      'span',
      { class: 'usageLine' },
      createPicture(pictureOf(viewing.USER_ID), name, 'usagePicture userImage'),
      h('strong', {}, name),
      formatDate(new Date(start), 'dd-MM-yyyy'),
    ),
    h('span', { class: 'usageLine' }, h('span', {}, title), symbol),
    h('span', { class: 'usageLine' }, h('span', {}, `${timeOf(start)} to ${timeOf(end)}`), lengthText(total)),
  ];
  if (!events.length) return h('div', { class: 'usageViewing postFeed-border' }, ...lines);
  // With a common name, the browser keeps only one of these open.
  const attributes = { class: 'usageViewing postFeed-border', name: 'usageViewing' };
  return h('details', attributes, h('summary', {}, ...lines), ...events);
}

/** Creates a list of viewings from an answer of the server. Throws if the answer cannot be read. */
export function createDetailPanel(answer: string, pictureOf: PictureAddress): HTMLElement {
  const panel = h('div', { class: 'usageList' });
  try {
    const viewings = readViewings(expectContent(answer));
    for (const viewing of viewings) panel.append(createRow(viewing, pictureOf));
    if (!viewings.length) panel.append(h('p', { class: 'usageNote noData' }, 'No usage data'));
  } catch (error) {
    writeLog(` Exception in createDetailPanel[${messageOf(error)}]`);
    if (error instanceof SuiteFailure) throw error;
    throw new Error('The answer cannot be read. Please try again.', { cause: error });
  }
  return panel;
}

export interface UsageStore {
  fetch(key: string): Promise<string>;
  store(text: string): void;
}

/**
 * Adds a window function by which a framed page reports how a document is used. The function is removed after the first
 * call whose action does not contain "save". An action with "done" passes the stored usage on to the screen.
 */
export function exportUsageDataHook(
  { fetch, store }: UsageStore,
  name: string,
  docKey: string,
  screen: { receive(name: 'usageDetailData', text: string): void },
): void {
  const receiveUsage = (action: unknown, data?: object | null) => {
    const actionName = String(action ?? '').toLowerCase();
    if (!actionName.includes('save')) Reflect.deleteProperty(window, name);
    if (data) store(JSON.stringify(data));
    if (actionName.includes('done'))
      fetch(docKey).then(
        (text) => screen.receive('usageDetailData', text),
        (error) => writeLog(`No usage of ${docKey}: ${messageOf(error)}`),
      );
  };
  exportToWindow({ [name]: receiveUsage });
}
