/*
 * Builds a dashboard of tables, one for each kind of master record plus one for all parties and
 * one for terminals. The tables are alike: a name that links to a details component, and a code.
 * The helpers derive source names and component names from the kind, so the entries in the views
 * stay short and cannot disagree with the registered sources.
 */
import {
  masterRecordKeys,
  masterRecordKinds,
  type DashboardLink,
  type MasterRecordKind,
  type TileDefinition,
} from '../../../src/contract/index.ts';
import { text, type DashboardArea } from '../dashboard-parts.ts';
import { masterRecords, parties, terminals } from '../master-records.ts';

/** A link that shows the row in a component over the page. */
const card = (TargetObject: string): DashboardLink => ({
  LinkType: 'A',
  LinkForm: 'LINK',
  LinkTitle: 'Details',
  TargetObject,
});

/**
 * Used to register a source, to list it in data_sources and to read it in a tile, so the three
 * names always match.
 */
const sourceOf = (kind: MasterRecordKind) => `MasterRecords-${kind}`;

/**
 * The component name serves twice, as the tile's id and as the target of its link, so use a
 * component only once in a view. The pair is given as code and name, but the table shows the name
 * first. Without a width, the tile's width stays undefined.
 */
const list = (
  title: string,
  component: string,
  data_source: string,
  [code, name]: [string, string],
  width?: 'full',
): TileDefinition => ({
  id: component,
  kind: 'qv-table',
  title,
  data_source,
  width,
  links: [card(component)],
  table: { columns: [text(name, 'Name', { link: 'Details' }), text(code, 'Code', { width: '7em' })] },
});

/**
 * For example, master('Sites', 'site') reads MasterRecords-site, opens site-details and shows
 * DESCR as the name; kinds with another name column pass it as the third argument.
 */
const master = (title: string, kind: MasterRecordKind, name = 'DESCR'): TileDefinition =>
  list(title, `${kind}-details`, sourceOf(kind), [masterRecordKeys[kind], name]);

/**
 * A new kind in masterRecordKinds gets its source and its data_sources entry by itself, but
 * appears on the page only after a master(...) call is added to a view.
 */
export const area: DashboardArea = {
  sources: {
    ...Object.fromEntries(masterRecordKinds.map((kind) => [sourceOf(kind), (company) => masterRecords(company, kind)])),
    PartiesServlet: parties,
    // Wrapped in a function because a source is called to get its rows; parties is already a
    // function.
    TerminalsServlet: () => terminals,
  },
  dashboards: [
    {
      result: 'success',
      name: 'master_records',
      title: 'Master Records',
      data_sources: [...masterRecordKinds.map(sourceOf), 'PartiesServlet', 'TerminalsServlet'].map((value) => ({
        type: 'servlet',
        value,
      })),
      views: [
        {
          name: 'Parties',
          tiles: [
            master('Customers', 'customer', 'CUST_NAME'),
            master('Suppliers', 'supplier', 'SUPP_NAME'),
            master('Employees', 'employee', 'EMP_NAME'),
            master('Strategic Customers', 'strg-customer', 'SC_NAME'),
            list('All Parties', 'sundry-details', 'PartiesServlet', ['SUNDRY_CODE', 'NAME'], 'full'),
          ],
        },
        {
          name: 'Accounts and Taxes',
          tiles: [
            master('Accounts', 'account'),
            master('Cost Centres', 'cost-center'),
            master('Credit Terms', 'credit-term'),
            master('Financial Entities', 'finentity'),
            master('Tax Environments', 'taxenv'),
            master('Tax Classes', 'taxclass'),
            master('Tax Chapters', 'taxchap'),
          ],
        },
        {
          name: 'Sites and Goods',
          tiles: [
            master('Sites', 'site'),
            master('Item Series', 'item-series'),
            list('Terminals', 'terminal-details', 'TerminalsServlet', ['TERMINAL_ID', 'DEVICE_MODEL']),
          ],
        },
      ],
    },
  ],
};
