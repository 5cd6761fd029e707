import { exportToWindow, formatDate, messageOf, writeLog } from '../../base/index.ts';
import { h } from '../../kit/index.ts';
import { commonIcon } from '../../styles/icons/index.ts';
import { contentTypeOf } from '../core/index.ts';
import { durationText } from './index.ts';

/** One viewing of a document, with whatever else the suite tells of it. */
interface UsageRow {
  USER_ID: string;
  USER_NAME: string;
  DOC_NAME: string;
  START_TIME: number;
  END_TIME: number;
  TOTAL_TIME: number;
  FILE_TYPE: string;
  [more: string]: unknown;
}

const told = ['USER_ID', 'USER_NAME', 'DOC_NAME', 'START_TIME', 'END_TIME', 'TOTAL_TIME', 'FILE_TYPE'];

function createRow(row: UsageRow): HTMLElement {
  const type = contentTypeOf(row.FILE_TYPE);
  const time = (at: number) => formatDate(new Date(at), 'dd-MM-yyyy hh:mm:ss a');
  // Who has looked at a film or a presentation has done more in it than open it.
  const more = type === 'ZIP' || type === 'VIDEO' ? Object.entries(row).filter(([name]) => !told.includes(name)) : [];
  return h(
    'div',
    { class: 'docDetailPnl', USER_ID: row.USER_ID },
    h('img', { src: commonIcon(type).uri, alt: '' }),
    h('strong', {}, row.DOC_NAME),
    h('span', {}, row.USER_NAME),
    h('span', {}, `${time(row.START_TIME)} to ${time(row.END_TIME)}`),
    h('span', {}, `Run Time : ${durationText(row.TOTAL_TIME)}`),
    ...more.map(([name, value]) => h('span', {}, `${name} : ${String(value)}`)),
  );
}

/** Viewings of several documents below each other. */
export function createDetailPanel(answer: string): HTMLElement {
  const panel = h('div', { class: 'usageList' });
  try {
    const { DATA: rows } = JSON.parse(answer) as { DATA: UsageRow[] };
    for (const row of rows) panel.append(createRow(row));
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
