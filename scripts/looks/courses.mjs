/*
 * Opens one course from the tile, answers the first choice of its questions without submitting
 * anything, and returns to all courses, with a `look` at three stops.
 */
import openEntry from '../open-entry.mjs';
import signIn from '../sign-in.mjs';

// Courses as a tile, one that is open, and its questions.
export default async function courses(page, look) {
  const press = (name) => page.getByRole('button', { name, exact: true }).filter({ visible: true }).last().click();
  await signIn(page);
  await openEntry(page, 'Dashboards', 'Courses');
  await page.getByText('Trending Courses').waitFor();
  await look('courses');
  await page
    .getByRole('button', { name: /^Speaking with buyers/ })
    .first()
    .click();
  await page.getByText('Playlist').waitFor();
  await look('course');
  // The count is part of the exact name, so this finds the button only while it shows three
  // questions.
  await press('Questions (3)');
  await page.getByRole('radio').first().check();
  await look('course questions');
  await press('Close');
  await press('All courses');
}
