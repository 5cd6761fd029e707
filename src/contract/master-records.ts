/**
 * Master records that cards show. Settled: `GET rest/masterRecord/KIND?KEY=C1001` answers
 * `{"result": "success", "data": [{"CUST_NAME": "Albion Stores", …}]}`; without a record of that key the list is empty.
 */
export const masterRecordPath = 'rest/masterRecord/';

/** Kinds of master record. The component that shows one is called `customer-details`, `supplier-details` and so on. */
export const masterRecordKinds = [
  'customer',
  'item-series',
  'supplier',
  'employee',
  'account',
  'cost-center',
  'credit-term',
  'site',
  'taxenv',
  'taxclass',
  'taxchap',
  'finentity',
  'strg-customer',
] as const;
export type MasterRecordKind = (typeof masterRecordKinds)[number];

/** Column in which rows hold the key of a master record. */
export const masterRecordKeys: Record<MasterRecordKind, string> = {
  customer: 'CUST_CODE',
  'item-series': 'ITEM_SER',
  supplier: 'SUPP_CODE',
  employee: 'EMP_CODE',
  account: 'ACCT_CODE',
  'cost-center': 'CCTR_CODE',
  'credit-term': 'CR_TERM',
  site: 'SITE_CODE',
  taxenv: 'TAX_ENV',
  taxclass: 'TAX_CLASS',
  taxchap: 'TAX_CHAP',
  finentity: 'FIN_ENTITY',
  'strg-customer': 'SC_CODE',
};
