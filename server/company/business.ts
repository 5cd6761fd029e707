/*
 * Builds the starting data of one company: its objects, the menus of its areas and the first
 * records. Values from the sales, visit, staff, stock and area modules all pass through
 * `saveFirstRecords`, which makes rows of them, lets the object recompute these and files the
 * written records by object name. Objects are handled one after another, and each can already look
 * up the records saved before it.
 */
import { gather } from '../gather.ts';
import type { RowValues } from '../../src/contract/index.ts';
import { newRow, type Area, type SuiteObject } from './definitions.ts';
import { visit, visits } from './visits.ts';
import type { Company } from './index.ts';
import type { People } from './people.ts';
import { writeRecord, type Records } from './records.ts';
import { customer, customers, item, items, orders, priceRevision, salesOrder } from './sales.ts';
import { leaveRequest, leaves } from './staff.ts';
import { stockMove, stockMoves } from './stock.ts';

const files = import.meta.glob<{ createArea: () => Area }>('./areas/*.ts', { eager: true });
export const createAreas = (): Area[] => gather(files, 'createArea').map((createArea) => createArea());

/** The company's objects and records as they are after a start. */
export function createBusiness(people: People): Records {
  const areas = createAreas();
  const added = areas.flatMap(({ objects = [] }) => objects);
  const business: Records = {
    // Copies, so that a test that changes an object does not change it for the next company.
    objects: [
      salesOrder,
      customer,
      item,
      visit,
      stockMove,
      priceRevision,
      leaveRequest,
      ...added.map(([object]) => object),
    ].map((object) => ({ ...object })),
    menu: areas.map(({ menu = {} }) => menu),
    records: new Map(),
    openEditors: new Map(),
  };
  // The spread is shallow, so `company.records` and `business.records` are one map. Records saved
  // below are therefore visible to later `recompute` calls.
  const company: Company = { ...people, ...business };
  const [user] = people.users;
  /** Saves the first records of an object. `entered` has the values by record, form and row. */
  const saveFirstRecords = (object: SuiteObject, entered: RowValues[][][]) => {
    const saved = entered.map((forms) => {
      // Forms and rows count from 1: a record entered as `[[a], [b, c]]` gives rows 1/1, 2/1 and
      // 2/2.
      const rows = forms.flatMap((form, index) => form.map((values, at) => newRow(index + 1, at + 1, values, [])));
      // The result is ignored, so only changes made in `rows` itself reach `writeRecord`.
      object.recompute?.({ company, user: user!, rows });
      return writeRecord(object, rows);
    });
    business.records.set(object.name, saved);
  };
  const oneRowEach = (rows: RowValues[]) => rows.map((values) => [[values]]);
  // Fetched once, so that items and stock moves start from the same list.
  const goods = items();
  saveFirstRecords(customer, oneRowEach(customers()));
  saveFirstRecords(item, oneRowEach(goods));
  saveFirstRecords(salesOrder, orders());
  saveFirstRecords(visit, visits());
  saveFirstRecords(leaveRequest, leaves());
  saveFirstRecords(stockMove, stockMoves(goods));
  for (const [object, records = []] of added) saveFirstRecords(object, records);
  return business;
}
