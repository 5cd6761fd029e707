import { dataModelFile, writeDataModelLog, writeDataModelPaths, type RowValues } from '../../src/contract/index.ts';
import { wordOf } from '../company/dashboard-parts.ts';
import { dayFromToday, pick } from '../company/samples.ts';
import { dashboards } from '../company/dashboards.ts';
import { findObject, headOf, may, recordsOf, type Company, type SuiteObject, type User } from '../company/index.ts';
import { reports } from '../company/reports.ts';
import type { Conversation, Reply } from '../suite.ts';
import { menuOf } from './menu.ts';

const folder = 'resource/DataModels/';
const scopeFolder = 'resource/HeaderDataFiles/SCOPE_DATA/';

/** Objects in which fields of other objects are looked up. Devices load them, to fill in forms without a network. */
function lookupObjectsOf({ objects }: Company, user: User): SuiteObject[] {
  const lookups = new Set(
    objects.flatMap(({ forms }) => forms.flatMap(({ columns }) => columns.map((column) => column.lookup))),
  );
  return objects.filter((object) => lookups.has(object.name) && may(object, user, 'V'));
}

const json = (value: unknown): Reply => ({ type: 'application/json', body: JSON.stringify(value) });
const notFound: Reply = { status: 404, type: 'text/plain', body: 'No such file' };
const nameOf = (path: string) => path.slice(path.lastIndexOf('/') + 1).replace(/\.json$/, '');

/** Records of an object as a data model: `id` is the key, `value` the second column. `scope` filters: "region=N". */
function detailsOf(company: Company, { name, forms }: SuiteObject, scope = '') {
  const [key = '', text = key] = forms[0]!.columns.map((column) => column.name);
  const conditions = [...new URLSearchParams(scope)];
  const isInScope = (values: RowValues) => conditions.every(([column, value]) => (values[column] ?? value) === value);
  const rows = recordsOf(company, name).map(headOf).filter(isInScope);
  return { DETAILS: rows.map((values) => ({ ...values, id: values[key], value: values[text] })) };
}

const optionsOf = (options: Record<string, string>) => ({
  DETAILS: Object.entries(options).map(([id, value]) => ({ id, value })),
});

/** Whether a list exists for each user only: the fields that show it name it as theirs. */
const isPersonal = ({ objects }: Company, name: string) =>
  objects.some(({ forms }) => forms.some(({ columns }) => columns.some(({ optionList }) => optionList === name)));

/** Options of a column by the column's name, or of all columns of an object by the object's name. */
function scopeData({ objects }: Company, name: string) {
  const columns = (object: SuiteObject) => object.forms.flatMap((form) => form.columns);
  const namedColumn = objects.flatMap(columns).find((column) => column.name === name && column.options);
  if (namedColumn) return optionsOf(namedColumn.options!);
  const objectColumns = objects.filter((object) => object.name === name).flatMap(columns);
  const entries = objectColumns
    .filter(({ options }) => options)
    .map((column) => [column.name, optionsOf(column.options!)]);
  return objectColumns.length ? Object.fromEntries(entries) : null;
}

export const conversations: Conversation[] = [
  {
    path: 'RIADataSyncServlet',
    action: 'DOWNLOAD_DATAMODELS',
    answer({ suite: { company }, session: { user }, get }) {
      const names = lookupObjectsOf(company, user).map(({ name }) => name);
      const requestedName = get('DATA_MODEL_NAME');
      const files = names
        .filter((name) => !requestedName || name === requestedName)
        .map((name) => dataModelFile(name, get('SCOPE_PARAMS')));
      const paths = files.map((file) => `/tarvex/${folder}${file}.json`);
      return writeDataModelPaths({ browser: paths, phone: paths });
    },
  },
  {
    path: 'RIADataSyncServlet',
    action: 'DATAMODEL_LOG',
    answer({ suite: { company }, session: { user } }) {
      // Some data models stay valid for ever, some for a week, some for a day.
      const details = lookupObjectsOf(company, user).map(({ name: dataModelName }, index) => ({
        dataModelName,
        validDays: pick(['', '7', '1'], index),
        lastDownload: dayFromToday(0),
        expiraryDate: pick(['', dayFromToday(7), dayFromToday(1)], index),
        isCritical: 'N',
      }));
      const offline = company.objects.filter((object) => object.offline && may(object, user, 'A'));
      // Dashboards and reports work offline too: they show the data that was loaded last.
      const reportNames = [...dashboards.map(({ name }) => `dashboard_${name}`), ...Object.keys(reports)];
      const entries = user.applications.flatMap((application) => menuOf(company, user, application));
      const markedNames = entries.flatMap(({ objName = '', isOfflineEnabled }) =>
        isOfflineEnabled === 'true' ? objName : [],
      );
      return writeDataModelLog(details, [...offline.map(({ name }) => name), ...markedNames, ...reportNames]);
    },
  },
  { path: 'RIADataSyncServlet', action: 'UPDATE_DIRTY_DATAMODEL', answer: () => 'Success' },
  {
    // Customers with the words of their regions, by which dashboards filter. Records hold codes.
    path: `${folder}outlet.json`,
    answer: ({ suite: { company } }) =>
      json({
        DETAILS: recordsOf(company, 'customer')
          .map(headOf)
          .map((values) => ({ ...values, region: wordOf(company, 'customer', 'region', values.region) })),
      }),
  },
  {
    path: folder,
    answer({ suite: { company }, session: { user }, path }) {
      const [name = '', ...scope] = nameOf(path).split('~');
      const object = findObject(company, name);
      return object && may(object, user, 'V') ? json(detailsOf(company, object, scope.join('~'))) : notFound;
    },
  },
  {
    path: scopeFolder,
    answer({ suite: { company }, session: { user }, path }) {
      // A personal list is in a folder with its owner's code. All others have no folder, so `file` is missing.
      const [owner, file] = path.slice(scopeFolder.length).split('/');
      const data = scopeData(company, nameOf(path));
      const isThere = file ? owner?.toUpperCase() === user.code.toUpperCase() : !isPersonal(company, nameOf(path));
      return data && isThere ? json(data) : notFound;
    },
  },
];
