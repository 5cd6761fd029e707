/** Edit flags with which the look-up of a field is disabled: "V" view, "E" edit, "A" add. */
const headerFlags: Record<string, string> = {
  cust_code: 'VE',
  order_type: 'VE',
  item_ser: 'VE',
  max_ord_value: 'VE',
  trans_mode: 'VE',
  order_date: 'VA',
  ...Object.fromEntries(
    [
      ...['tot_value', 'site_code__ship', 'site_descr', 'customer_addr1', 'customer_addr2', 'customer_addr3'],
      ...['customer_city', 'state_descr', 'country_descr', 'tran_id', 'site_code', 'st_cr_limit', 'st_cust_outs'],
      ...['status', 'chg_date'],
    ].map((name) => [name, 'VEA']),
  ),
};
const detailFlags: Record<string, string> = {
  descr: 'VEA',
  ...Object.fromEntries(
    [
      ...['line_no', 'unit', 'ord_value', 'item_ser', 'st_scheme', 'st_shipper', 'curr_stk', 'site_code__ship'],
      ...['loc_type', 'item_ser__prom', 'tax_type'],
    ].map((name) => [name, 'VE']),
  ),
};

/**
 * Whether the look-up of a field is disabled. Look-ups of fields that are not listed above are disabled only in view
 * mode.
 */
export const isLookupDisabled = (formNo: number, name: string, editFlag: string): boolean =>
  ((formNo === 1 ? headerFlags : detailFlags)[name] ?? 'V').includes(editFlag);
