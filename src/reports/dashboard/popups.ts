import { compliancePage, type ReportComponent, type ReportRow, type ValueColumn } from '../../contract/index.ts';
import { h, VeltoPopupPanel } from '../../kit/index.ts';
import { suiteAddress, type Parameters } from '../../net/index.ts';
import { formatCell } from '../data/cells.ts';
import { labelOf } from '../data/drawing.ts';

const line = (...parts: (string | Node)[]) => h('p', { class: 'popupPanelLabel' }, ...parts);

/** Describes the pressed mark and offers its link, because a finger easily hits a wrong mark. */
export function createLinkTip(
  component: ReportComponent,
  row: ReportRow,
  column: string,
  open: () => void,
): VeltoPopupPanel {
  const { values = [], link, title } = component;
  const pressedValues = values.filter((value) => value.title === column);
  const figure = (value: ValueColumn) => line(`${value.title}: `, h('b', {}, formatCell(row[value.column])));
  const popup = new VeltoPopupPanel();
  const press = () => {
    popup.dispose();
    open();
  };
  popup.setContent(
    h(
      'div',
      { class: 'tooltippopuppanel report-tip' },
      line(`Row : ${labelOf(component, row) || title}`),
      ...pressedValues.map((value) => line(`Column : ${value.title}`)),
      h('hr', { class: 'tooltip-horizontalline' }),
      line(link!.title),
      ...(pressedValues.length ? pressedValues : values).map(figure),
      h('button', { type: 'button', class: 'report-action reportLinkMargin', onclick: press }, 'Link Report'),
    ),
  );
  return popup;
}

/** The suite's page about a person's compliance with his plan. */
export const createPersonPage = (personName: string, filters: Parameters): VeltoPopupPanel =>
  createSuitePage(personName, { metadataname: 'compliancegrid', personName, ...filters });

function createSuitePage(title: string, parameters: Parameters, height = 0): VeltoPopupPanel {
  const src = suiteAddress(compliancePage, { ...parameters, FLAG: 'N' });
  // With a close button, and modal.
  const popup = new VeltoPopupPanel(true, false, '', true);
  popup.element.classList.add('complaincePopupPnl');
  const style = height && `height: min(${height}px, 75vh)`;
  popup.setContent(h('iframe', { class: 'complainceFramePadding', title, src, style }));
  return popup;
}

/** Arguments that a link in a card passes to `linkFunction`. `address`, `x` and `status` are not used. */
export type CardLink = [
  metadataName: string,
  cellValue: string | number,
  /** More parameters, with the separator before each: "&name=ACME&year=2026". */
  properties?: string,
  address?: string,
  /** The report's filters as they go into an address. */
  parameters?: string,
  x?: string,
  status?: string,
  height?: string | number,
];

/** The suite's page with the figures behind a value. */
export function createLinkPage(...[name, cell, properties = '', , parameters = '', , , height]: CardLink) {
  const query = new URLSearchParams(`metadataname=${name}${properties}&${parameters}`);
  const allParameters = { ...Object.fromEntries(query), CELL_VAL: String(cell).trim() };
  return createSuitePage(name, allParameters, parseInt(String(height), 10) || 0);
}
