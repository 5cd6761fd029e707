/*
 * Checks that a page sequence, read and written back, comes out ascending and without duplicates,
 * its neighbours joined into ranges for a PDF but not for an archive.
 */
import { expect, test } from 'vitest';
import { countPages, readPages, writePages } from './content-library.ts';

test.each([
  ['pages of a PDF', '1-3,7,9-10', 'pdf', 6, '1-3,7,9-10'],
  ['files of an archive', '1,2,3', 'zip', 3, '1,2,3'],
  ['nothing', '', 'pdf', 0, ''],
  ['pages in another order, some twice', '5,3-4,4', 'pdf', 4, '3-5'],
  ['what is no page', 'a,0,4-2,-1,8', 'pdf', null, '8'],
])('a sequence of %s is counted, read and written', (_, sequence, fileType, count, written) => {
  // A null count marks the row with invalid entries, for which only the rewritten text is checked.
  if (count !== null) expect(countPages(sequence, fileType)).toBe(count);
  expect(writePages(readPages(sequence), fileType)).toBe(written);
});
