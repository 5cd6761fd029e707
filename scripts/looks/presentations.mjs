import openEntry from '../open-entry.mjs';
import signIn from '../sign-in.mjs';

// A visit on which brands are presented: the list, a film with what was said to it, a leaflet, and pages.
export default async function presentations(page, look) {
  const press = (name) => page.getByRole('button', { name, exact: true }).last().click();
  await signIn(page);
  await openEntry(page, 'Detailing', 'Detailing Visits');
  await page.getByRole('combobox', { name: 'Customer' }).fill('Albion Stores');
  await page.getByRole('option', { name: 'Albion Stores' }).first().click();
  for (const form of ['Team', 'Samples', 'Requirements', 'Brands']) {
    await press('Next');
    await page.getByRole('heading', { name: form }).waitFor();
  }
  await page.getByText('Harbour Oats').waitFor();
  await look('brands');
  await page.getByText('Ellery Flour').click();
  // A browser without the film's decoder says so. Feedback is asked for what was played.
  const refusal = page.getByText('cannot be played');
  const isPlaying = () => page.evaluate(() => document.querySelector('video')?.currentTime > 0);
  while (!(await isPlaying()) && !(await refusal.isVisible())) await page.waitForTimeout(100);
  await look('film');
  await press('Back');
  await refusal.or(page.locator('video')).waitFor({ state: 'detached' });
  const feedback = page.getByLabel('Please enter feedback:');
  if (await feedback.isVisible()) {
    await feedback.fill('Wants to see the mill.');
    await look('feedback');
    await press('Submit');
  }
  await page.getByText('Harbour Oats').click();
  await page.locator('canvas').first().waitFor();
  await look('leaflet');
  await press('Back');
  await press('Not now');
  await page.getByText('North Field Honey').click();
  await page.frameLocator('iframe.documentViewer').getByText('From forty farms').waitFor();
  await look('pages');
  await press('Back');
  await press('Not now');
}
