/*
 * Draws one feed row: picture, title, then a line with a date and a status. What depends on the
 * form alone, such as the title template and the date fields, is read when compileRow runs; the
 * returned closure uses it for each row. The status of a waiting row comes from its transaction,
 * that of other rows from their values.
 */
import { h, type Purify } from '../../kit/index.ts';
import { getStatus, type FeedRow } from '../../objects/index.ts';
import { isFilesOnly, mayHaveArrived } from '../../offline/index.ts';
import { compileRowPicture, compileRowTitle } from '../../widgets/index.ts';
import { mainForm, type VeltoHomePage } from './home-page.ts';

/** Returns a function that draws a row of the feed. What all rows share is worked out once. */
export function compileRow(page: VeltoHomePage, purify: Purify): (row: FeedRow) => HTMLElement {
  const { details, optionsOf } = page;
  const { dispMetadata: titleTemplate = '' } = details.getForm(mainForm) ?? {};
  const drawTitle = compileRowTitle(details, mainForm, purify);
  const drawPicture = compileRowPicture(details, mainForm);
  const dateFields = (details.getLayout(mainForm)?.fields ?? []).filter(({ dataType }) => dataType.startsWith('date'));
  // The first date is shown beside the title, unless the title has one already.
  const dateField = dateFields.some(({ name }) => titleTemplate.includes(name))
    ? undefined
    : dateFields.find(({ visible }) => visible);

  const getRowStatus = ({ waiting, values }: FeedRow) => {
    if (!waiting) return getStatus(values, details.object!, optionsOf);
    // Compared ahead of the general failure test, which would call this case refused.
    if (waiting.failure === mayHaveArrived) return { flag: 'cancelFlag', text: 'May have arrived' };
    if (waiting.failure) return { flag: 'cancelFlag', text: 'Refused' };
    return { flag: 'inWfFlag', text: isFilesOnly(waiting) ? 'Files waiting' : 'Waiting' };
  };
  return (row) => {
    const status = getRowStatus(row);
    // Undefined when no date field was picked; like an empty value, this leaves the span out.
    const date = dateField && row.values[dateField.name];
    const facts = [
      ...(date ? [h('span', {}, date)] : []),
      ...(status ? [h('span', { class: 'feed-status' }, h('i', { class: status.flag }), status.text)] : []),
    ];
    return h(
      'div',
      { class: 'feed-row' },
      ...drawPicture(row.values),
      drawTitle(row.values).element,
      h('div', { class: 'feed-facts' }, ...facts),
    );
  };
}
