/*
 * Walks one existing presentation forward through its form, its brands and one brand's documents,
 * then opens the preview, calling `look` on the way. Close must come before Preview, because the
 * documents of Ellery Flour are still open over the brands.
 */
import openEntry from '../open-entry.mjs';
import signIn from '../sign-in.mjs';

// A presentation from its list to its brands, their documents and the preview. Nothing is saved.
export default async function composedPresentations(page, look) {
  // The filter comes before `last()`, so that the last match on screen is taken; a click on an
  // invisible one would wait until it times out.
  const press = (name) => page.getByRole('button', { name, exact: true }).filter({ visible: true }).last().click();
  await signIn(page);
  await openEntry(page, 'Detailing', 'Compose Presentations');
  await page.getByText('Breakfast shelf').waitFor();
  await look('composed presentations');
  await page.getByRole('button', { name: /^Breakfast shelf/ }).click();
  await look('presentation form');
  await press('Next');
  await page.getByRole('checkbox', { name: 'Old Quay Coffee' }).waitFor();
  await look('presentation brands');
  await page.getByRole('button', { name: /^Ellery Flour/ }).click();
  await page.getByRole('checkbox', { name: 'range-brochure.pdf' }).click();
  await look('brand documents');
  await press('Close');
  await press('Preview');
  await look('presentation preview');
  await press('Close');
}
