import type { ShippingCode, ShippingCodes } from '../../src/contract/index.ts';
import type { Company } from './index.ts';
import { dayFromToday } from './samples.ts';

/** A supplier's notice of goods that are on their way. Each of its lines has a QR code, which the app shows. */
interface Notice {
  row: { ASN_NO: string; SUPPLIER: string; ARRIVES: string; PALLETS: number };
  lines: Omit<ShippingCode, 'data'>[];
}

const goods = ['Wheat flour, 25 kg', 'Rolled oats, 12 x 500 g', 'Linden tea, 24 x 50 g'];
const samples: [number: string, supplier: string, lines: number][] = [
  ['ASN-2041', 'Ellery Mill', 3],
  ['ASN-2042', 'North Field Honey', 1],
  ['ASN/27&4', 'Quay Roasters', 2],
];

export const notices: Notice[] = samples.map(([ASN_NO, SUPPLIER, count], index) => ({
  row: { ASN_NO, SUPPLIER, ARRIVES: dayFromToday(index + 1), PALLETS: count * 2 },
  lines: goods
    .slice(0, count)
    .map((descr, line) => ({ line: String(line + 1), descr, qty: String((line + 1) * 12 * (index + 1)) })),
}));

/** Version of the code of each notice and line, "ASN-2041 1". A line that is missing has version 1. */
const versions = new WeakMap<Company, Map<string, number>>();
/** References of the requests that have renewed codes. A request that comes again changes nothing. */
const references = new WeakMap<Company, Set<string>>();

export function codesOf(company: Company, asnNo: string): ShippingCodes {
  const notice = notices.find(({ row }) => row.ASN_NO === asnNo);
  if (!notice) return { result: 'failure', error: `There is no shipping notice ${asnNo}.` };
  const versionsByLine = versions.get(company);
  const codes = notice.lines.map((line) => {
    const version = versionsByLine?.get(`${asnNo} ${line.line}`) ?? 1;
    return { ...line, data: JSON.stringify({ asn: asnNo, line: line.line, qty: line.qty, version }) };
  });
  return { result: 'success', asnNo, codes };
}

/** Renews the code of one line, or of "ALL" lines. The earlier codes become invalid. */
export function renewCodes(company: Company, asnNo: string, line: string, reference: string): ShippingCodes {
  const handledReferences = references.get(company) ?? new Set();
  references.set(company, handledReferences);
  if (handledReferences.has(reference)) return codesOf(company, asnNo);
  handledReferences.add(reference);
  const versionsByLine = versions.get(company) ?? new Map<string, number>();
  versions.set(company, versionsByLine);
  for (const one of notices.find(({ row }) => row.ASN_NO === asnNo)?.lines ?? []) {
    const key = `${asnNo} ${one.line}`;
    if (line === 'ALL' || line === one.line) versionsByLine.set(key, (versionsByLine.get(key) ?? 1) + 1);
  }
  return codesOf(company, asnNo);
}
