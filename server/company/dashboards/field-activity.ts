/*
 * Describes three dashboards about work in the field: outlets, the sales day against its plan, and
 * the sales team with the objects it opened. The first two share one customer tile as a
 * drill-down, which opens under the key "customer" from a template or from a column's
 * link_metadata. Only the outlets and the sales team get their rows from here; the other sources
 * are named by constants of the contract. Tiles, filters and links are constants built once, so
 * dashboards that use the same one share the object.
 */
import {
  accountActivitySource,
  customerCardSource,
  salesDaySource,
  type DashboardLink,
  type FilterDefinition,
  type TileDefinition,
} from '../../../src/contract/index.ts';
import {
  choiceFilter,
  recordLink,
  regions,
  withUpperCaseNames,
  wordOf,
  type DashboardArea,
} from '../dashboard-parts.ts';
import { salesTeam } from '../master-records.ts';
import { statusOf } from '../record-status.ts';
import { headOf, recordsOf } from '../records.ts';

/**
 * Turns names into data_sources entries and keeps their order: servlets('A') gives [{ type:
 * 'servlet', value: 'A' }].
 */
const servlets = (...values: string[]) => values.map((value) => ({ type: 'servlet', value }));

/**
 * The default is the keyword CURRENT_DATE and not a computed date, because this object is built
 * once at load and a date in it would grow stale overnight.
 */
const day: FilterDefinition = {
  col_name: 'DAY',
  col_descr: 'Day',
  type: '4',
  default_value: 'CURRENT_DATE',
  show_ontitle: '1',
};
/**
 * Offers the people as a tree in which report_to holds the user_id of the person one level up. The
 * names are in lower case here, while the tree tile of the sales_team dashboard names the same two
 * columns in upper case.
 */
const people: FilterDefinition = {
  col_name: 'USER_ID',
  col_descr: 'Sales people',
  type: '1',
  multi_opt: '1',
  pophelp: {
    obj_name: 'sales_team',
    field_name: 'report_to',
    tree: {
      value: 'user_id',
      parent: 'report_to',
      template: '{{emp_name}} <span class="avatar-sub-text">{{designation}}</span>',
    },
  },
};

/** Tile with one customer. It replaces the tile in which the customer was tapped. */
const customer: TileDefinition = {
  id: 'customer',
  kind: 'user-info',
  title: 'Customer',
  data_source: customerCardSource,
  width: 'full',
  obj_name: 'customer',
  links: [recordLink('Customer', 'customer', 'cust_code'), recordLink('New order', 'sales_order', 'cust_code', '4')],
  filters: { filter: [{ col_name: 'CUST_CODE', col_descr: 'Customer', type: '1' }] },
  column_group: [{ id: 'p', columns: { id: 'p', value: 'PURPOSE', aggFunction: 'GROUP_BY' } }],
};

/**
 * Opens a component of the page, unlike the links made with recordLink, which name a record type
 * and its key column.
 */
const activityLink: DashboardLink = {
  LinkType: 'A',
  LinkForm: 'LINK',
  LinkTitle: 'Account Activity',
  TargetObject: 'account-activity',
};

/**
 * Several strings have to agree: performAction('Customer', row) in the "On hold" template names
 * the title of a link in the same feed, and onDrillDown('customer', ...) names a key of
 * drill_downs. Nothing checks this at compile time, as both sit inside template text.
 */
export const area: DashboardArea = {
  sources: {
    // One row for each customer. REGION comes after the spread because the spread already brings
    // the region's code under that name, and the word has to replace it for the list and the
    // region filter. The filter compares whole values, so its choices must match these words. Each
    // customer is expected to have a cust_code; the "!" only satisfies the compiler and checks
    // nothing.
    OutletsServlet: (company) =>
      recordsOf(company, 'customer')
        .map(headOf)
        .map((values) => ({
          ...withUpperCaseNames(values),
          REGION: wordOf(company, 'customer', 'region', values.region),
          CURR_STATUS: statusOf(company, 'customer', values.cust_code!),
        })),
    // Returns the same array for every company and every call, so treat it as read-only.
    SalesTeamServlet: () => salesTeam,
  },
  dashboards: [
    {
      result: 'success',
      name: 'outlets',
      title: 'Outlets',
      filters: { filter: [choiceFilter('region', 'Region', regions, { show_ontitle: '1' })] },
      data_sources: servlets('OutletsServlet', customerCardSource),
      views: [
        {
          name: 'Outlets',
          tiles: [
            {
              id: 'list',
              kind: 'feed-component',
              title: 'Outlets in use',
              data_source: 'OutletsServlet',
              width: 'full',
              obj_name: 'customer',
              template:
                `<b (click)="onDrillDown('customer', context, 'CUST_CODE')">{{CUST_NAME}}</b>` +
                '<div class="avatar-sub-text">{{CITY}}, {{REGION}}</div>',
              feed: { key: 'CUST_CODE', links: [recordLink('Customer', 'customer', 'cust_code')] },
            },
            {
              id: 'held',
              kind: 'feed-component',
              title: 'On hold',
              data_source: 'OutletsServlet',
              obj_name: 'customer',
              feed: {
                template:
                  '<ul><ng-container *ngFor="let row of context"><li *ngIf="row.ON_HOLD == \'true\'">' +
                  `<b>{{row.CUST_NAME}}</b>, {{row.CITY}} ` +
                  `<button (click)="performAction('Customer', row)">Open</button></li></ng-container></ul>`,
                links: [recordLink('Customer', 'customer', 'cust_code')],
              },
            },
          ],
        },
      ],
      drill_downs: { customer },
    },
    {
      result: 'success',
      name: 'sales_day',
      title: 'My Sales Day',
      filters: { filter: [day] },
      data_sources: servlets(salesDaySource, customerCardSource),
      views: [
        {
          name: 'Day',
          tiles: [
            {
              id: 'day',
              kind: 'summary-timeline',
              title: 'The day against the plan',
              data_source: salesDaySource,
              width: 'full',
              column_group: [{ id: 'CUST_CODE', link_metadata: 'customer' }],
            },
          ],
        },
      ],
      drill_downs: { customer },
    },
    {
      result: 'success',
      name: 'sales_team',
      title: 'Sales Team',
      filters: { filter: [people] },
      data_sources: servlets('SalesTeamServlet', accountActivitySource),
      views: [
        {
          name: 'Team',
          tiles: [
            {
              id: 'team',
              kind: 'tree-component',
              title: 'Who reports to whom',
              data_source: 'SalesTeamServlet',
              tree: { value: 'USER_ID', parent: 'REPORT_TO', layout: 'people-tree' },
            },
            {
              id: 'activity',
              kind: 'account-activity-graph',
              title: 'Opened objects',
              data_source: accountActivitySource,
              links: [activityLink],
            },
          ],
        },
      ],
    },
  ],
};
