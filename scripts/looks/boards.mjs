/*
 * Walks one signed-in page from the team board to a person's board, a task form and the card
 * templates, and hands each state to `look`. Each step starts on the screen that the one before
 * left, so their order matters.
 */
import openDashboard from '../open-dashboard.mjs';
import signIn from '../sign-in.mjs';

// A board with all its panels, a person's own board behind a card, a new task, and every template of a card.
export default async function boards(page, look) {
  const press = (name) => page.getByRole('button', { name, exact: true }).last().click();
  const open = (text) => page.getByText(text, { exact: true }).last().click();
  await signIn(page);
  await openDashboard(page, 'Team Board');
  // The index counts from 0: this waits for the twelfth canvas, so that the picture shows the
  // charts.
  await page.locator('canvas').nth(11).waitFor();
  await look('board');
  for (const title of ['Where I stand', 'Work by region', 'Regions by month', 'Plan']) {
    const heading = page.getByText(title, { exact: true }).first();
    // Brings the heading to the top even if it is already in view, so its panel shows below it.
    await heading.evaluate((element) => element.scrollIntoView());
    await look(`board ${title}`);
  }
  await press('Maya Lindqvist');
  await page.getByText(/^Last Confirmed DCR Date/).waitFor();
  await look('board of a person');
  await press('Back');
  await press('Add task: Maya Lindqvist');
  await page.getByLabel('Priority').selectOption('High');
  await look('user task');
  await press('Save');
  await page.getByText('Task created/changed for Maya Lindqvist').waitFor();
  await press('OK');
  await press('Views');
  await open('Cards');
  await page.getByText('Template "banner"').waitFor();
  await look('board cards');
}
