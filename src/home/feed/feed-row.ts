import { checkNull } from '../../base/index.ts';
import { h, type Purify } from '../../kit/index.ts';
import { getHostUrl } from '../../net/index.ts';
import { compileAngles, compileBraces, getStatus } from '../../objects/index.ts';
import { mainForm, type FeedRow, type VeltoHomePage } from './home-page.ts';

/** A missing value leaves what parted it from the next one; no line begins with that. A minus belongs to its number. */
const separators = /(^(?:<html>)?|<br\s*\/?>)(?:\s*[-–—·,;:/|]+\s)+/gi;
const withoutSeparators = (title: string) => title.replace(separators, '$1');

type DrawTitle = (row: FeedRow) => HTMLElement;

/** A title in markup is drawn as it is; in plain texts its first value names the record, and the others follow below. */
function compileTitle({ details, optionsOf }: VeltoHomePage, purify: Purify): DrawTitle {
  const template = checkNull(details.getForm(mainForm)?.dispMetadata) || null;
  if (template?.includes('{')) {
    const write = compileBraces(template, optionsOf);
    const isMarkup = template.includes('<html>');
    return ({ values }) => {
      const title = withoutSeparators(write(values));
      return h('div', { class: 'feed-title' }, isMarkup ? purify(title) : title);
    };
  }
  const write = compileAngles(template, optionsOf);
  return ({ values }) => {
    const [name = '', ...others] = write(values);
    return h('div', { class: 'feed-title' }, h('b', {}, name), h('br'), withoutSeparators(others.join('')));
  };
}

/** Picture of a record, for objects that have some. */
function compilePicture({ details, objName }: VeltoHomePage): (row: FeedRow) => HTMLElement[] {
  const { thumbImageCol = '', thumbAltCol = '', thumbObj = '' } = details.getForm(mainForm) ?? {};
  return ({ values }) => {
    const image = values[thumbImageCol];
    if (!image) return [];
    const query = new URLSearchParams({ fldValue: image, object: thumbObj, objName });
    const src = `${getHostUrl()}/tarvex/CustomMenuImageServlet?${query}`;
    return [h('img', { class: 'content-card-img', src, alt: values[thumbAltCol] ?? '', loading: 'lazy' })];
  };
}

/** Gets ready to draw rows: what is the same for all of them is worked out once. */
export function compileRow(page: VeltoHomePage, purify: Purify): (row: FeedRow) => HTMLElement {
  const { details, optionsOf } = page;
  const { dispMetadata = '' } = details.getForm(mainForm) ?? {};
  const drawTitle = compileTitle(page, purify);
  const drawPicture = compilePicture(page);
  const days = (details.getLayout(mainForm)?.fields ?? []).filter(({ dataType }) => dataType.startsWith('date'));
  // One day tells enough.
  const day = days.some(({ name }) => dispMetadata.includes(name)) ? undefined : days.find(({ visible }) => visible);

  const getState = ({ kept, values }: FeedRow) => {
    if (!kept) return getStatus(values, details.object!, optionsOf);
    return kept.failure ? { flag: 'cancelFlag', text: 'Refused' } : { flag: 'inWfFlag', text: 'Waiting' };
  };
  return (row) => {
    const status = getState(row);
    const date = day && row.values[day.name];
    const facts = [
      ...(date ? [h('span', {}, date)] : []),
      ...(status ? [h('span', { class: 'feed-status' }, h('i', { class: status.flag }), status.text)] : []),
    ];
    return h(
      'div',
      { class: 'feed-row' },
      ...drawPicture(row),
      drawTitle(row),
      h('div', { class: 'feed-facts' }, ...facts),
    );
  };
}
