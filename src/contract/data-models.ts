import { parseXml } from '../base/index.ts';
import { attributeRecord } from './records.ts';

/**
 * Data models are files with rows that the device stores. They are requested from `RIADataSyncServlet`:
 *
 * `ACTION` "DOWNLOAD_DATAMODELS" answers paths of files on the server, separated by commas: those for a browser, "~#",
 * and those for a phone. With a `DATA_MODEL_NAME` the answer has the file of that data model, limited to
 * `SCOPE_PARAMS`. Without a name it has all data models of the application.
 *
 * `ACTION` "DATAMODEL_LOG" answers `<Root><Detail dataModelName="customers" …/></Root>`, "~@!~" and the comma-separated
 * names of the objects that the user may work on offline.
 *
 * `ACTION` "UPDATE_DIRTY_DATAMODEL" tells the suite that an object has changed. The app ignores the answer.
 */
export interface DataModelPaths {
  browser: string[];
  phone: string[];
}
export const writeDataModelPaths = ({ browser, phone }: DataModelPaths): string => `${browser}~#${phone}`;
export function readDataModelPaths(text: string): DataModelPaths {
  const [browser = [], phone = []] = text.split('~#').map((part) =>
    part
      .split(',')
      .map((path) => path.trim())
      .filter(Boolean),
  );
  // An answer without files for a phone is incomplete, so that it counts as empty.
  return phone.length ? { browser, phone } : { browser: [], phone: [] };
}

const blankDetails = {
  dataModelName: '',
  /** "JSON" or "XML". */
  format: 'JSON',
  scopeValue: '', // unused
  lastDownload: '', // unused
  validDays: '', // unused
  /** In the application's date format; empty for a data model that stays valid. */
  expiraryDate: '',
  isCritical: '', // unused
};
export type DataModelDetails = typeof blankDetails;
export const DataModelDetails = attributeRecord('Detail', blankDetails);

export interface DataModelLog {
  /** The log's text, as the device stores it. */
  xml: string;
  /** Objects, reports and dashboards that the user may open without a network: names, separated by commas. */
  offlineObjects: string;
}
export const writeDataModelLog = (details: Partial<DataModelDetails>[], offlineObjects: string[]): string =>
  `<Root>${details.map((entry) => DataModelDetails.write(entry)).join('')}</Root>~@!~${offlineObjects}`;
export function readDataModelLog(text: string): DataModelLog | null {
  const [xml = '', offlineObjects] = text.split('~@!~');
  return offlineObjects === undefined ? null : { xml, offlineObjects: offlineObjects.trim() };
}
export const readDataModelDetails = (xml: string): DataModelDetails[] => DataModelDetails.readAll(parseXml(xml));

/**
 * Writes values that limit a data model as `SCOPE_PARAMS`: "SITE=S1&DAY=01/02/2027". Empty values are left out. A "/"
 * stays, since the file's name has another character for it. Only characters that would end a value are encoded.
 */
export const writeDataModelScope = (values: (readonly [name: string, value: string])[]): string =>
  values
    .filter(([, value]) => value)
    .map(([name, value]) => `${name}=${value.replace(/[%&=]/g, encodeURIComponent)}`)
    .join('&');

/**
 * Returns the file name of a data model, without its ending: the name and the scope that limits it,
 * "customers~SITE=S001". A "/" becomes "~", as it would name a folder.
 */
export const dataModelFile = (name: string, scope = ''): string =>
  [name, scope].filter(Boolean).join('~').replaceAll('/', '~');
