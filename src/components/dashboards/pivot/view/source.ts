import { componentCopies, expectContent, type DashboardRow } from '../../../../contract/index.ts';
import { page, userName } from '../../../core/page.ts';
import { isOutOfReach } from '../../../core/server.ts';
import { parseCsv } from '../model/csv.ts';

/** Reads the rows of a file from the suite's server. Without a network they come from the last copy. */
export async function readFile(filename: string): Promise<DashboardRow[]> {
  const key = `${filename}_${userName()}`;
  let text: string;
  try {
    text = await page.askSuite({ servlet: filename.split('/').map(encodeURIComponent).join('/'), quiet: true });
    // A file may be empty, but a refusal is none.
    if (text.trim()) expectContent(text);
    componentCopies.put(key, text);
  } catch (error) {
    const copy = isOutOfReach(error) ? componentCopies.get(key) : null;
    if (copy === null) throw error;
    text = copy;
  }
  return parseCsv(text);
}
