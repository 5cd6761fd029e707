import openEntry from '../open-entry.mjs';
import signIn from '../sign-in.mjs';

// A planner's month, week and day.
export default async function calendar(page, look) {
  await signIn(page);
  await openEntry(page, 'Planning', 'Visit Planner');
  await page.locator('.moreDataContainer').waitFor();
  await page.waitForLoadState('networkidle');
  await look('calendar-month');
  await page.getByRole('button', { name: 'Week', exact: true }).click();
  await look('calendar-week');
  await page.getByRole('button', { name: /^(\d )?Days?$/ }).click();
  await look('calendar-day');
  await page.locator('.dateString').click();
  await look('calendar-date');
}
