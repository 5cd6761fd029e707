import openEntry from '../open-entry.mjs';
import signIn from '../sign-in.mjs';

// A planner's month, week and day.
export default async function calendar(page, look) {
  await signIn(page);
  await openEntry(page, 'Planning', 'Visit Planner');
  // A low page has no room for the day's list before a day is tapped.
  await page.locator('.moreDataContainer').waitFor({ state: 'attached' });
  await page.waitForLoadState('networkidle');
  await look('calendar-month');
  await page.getByRole('button', { name: 'Week', exact: true }).click();
  await look('calendar-week');
  await page.getByRole('button', { name: /^(\d )?Days?$/ }).click();
  await look('calendar-day');
  await page.locator('.dateString').click();
  await look('calendar-date');
}
