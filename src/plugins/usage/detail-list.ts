import { exportToWindow, formatDate, messageOf, writeLog } from '../../base/index.ts';
import { readViewings, type Viewing } from '../../contract/index.ts';
import { h } from '../../kit/index.ts';
import { commonIcon } from '../../styles/icons/index.ts';
import { contentTypeOf, contentTypeText } from '../core/index.ts';
import './usage.css';
import { createPicture } from './usage-plugin.ts';

/** Gives the address of a user's picture. */
type PictureAddress = (userId: string) => string;

const eventNames: Record<string, string> = {
  end: 'Stop', start: 'Start', pause: 'Pause', forward: 'Forward', backward: 'Backward',
}; // prettier-ignore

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
  const sign = h('img', { src: commonIcon(type).uri, alt: type ? contentTypeText(type) : '' });
  const lines = [
    h(
      'span',
      { class: 'usageLine' },
      createPicture(pictureOf(viewing.USER_ID), name),
      h('strong', {}, name),
      formatDate(new Date(start), 'dd-MM-yyyy'),
    ),
    h('span', { class: 'usageLine' }, h('span', {}, title), sign),
    h('span', { class: 'usageLine' }, h('span', {}, `${timeOf(start)} to ${timeOf(end)}`), lengthText(total)),
  ];
  if (!events.length) return h('div', { class: 'usageViewing' }, ...lines);
  // With a common name, the browser keeps only one of these open.
  const attributes = { class: 'usageViewing', name: 'usageViewing' };
  return h('details', attributes, h('summary', {}, ...lines), ...events);
}

/** Viewings of several documents below each other. */
export function createDetailPanel(answer: string, pictureOf: PictureAddress): HTMLElement {
  const panel = h('div', { class: 'usageList' });
  try {
    const viewings = readViewings(answer);
    for (const viewing of viewings) panel.append(createRow(viewing, pictureOf));
    if (!viewings.length) panel.append(h('p', { class: 'usageNote noData' }, 'No usage data'));
  } catch (error) {
    writeLog(` Exception in createDetailPanel[${messageOf(error)}]`);
  }
  return panel;
}

export interface UsageStore {
  fetch(key: string): Promise<string>;
  store(text: string): void;
}

/** Lets a page inside the app hand its usage over, by a window function. Any call but one that saves is the last. */
export function exportUsageDataHook(
  { fetch, store }: UsageStore,
  name: string,
  docKey: string,
  screen: { receive(name: 'usageDetailData', text: string): void },
): void {
  const take = (action: unknown, data?: object | null) => {
    const wanted = String(action ?? '').toLowerCase();
    if (!wanted.includes('save')) Reflect.deleteProperty(window, name);
    if (data) store(JSON.stringify(data));
    if (wanted.includes('done'))
      fetch(docKey).then(
        (text) => screen.receive('usageDetailData', text),
        (error) => writeLog(`No usage of ${docKey}: ${messageOf(error)}`),
      );
  };
  exportToWindow({ [name]: take });
}
