import type { OpenTransaction } from '../transaction/index.ts';
import { ScanInput } from '../../widgets/index.ts';

/** Enters a line for each round of scans that the form's metadata asks for. Null where it asks for none. */
export function createScanLines(transaction: OpenTransaction): ScanInput | null {
  const { details, isReadOnly, rows, way } = transaction;
  const { scanMetadata = '' } = details.getForm(way.place.formNo) ?? {};
  if (isReadOnly || !scanMetadata.trimStart().startsWith('<SCAN')) return null;
  const scan = new ScanInput(scanMetadata);
  scan.events.on('complete', (scanned) => {
    // The next round waits until the server has taken this one in.
    void rows.enterWhole(new Map(scanned)).finally(() => scan.reset());
  });
  return scan;
}
