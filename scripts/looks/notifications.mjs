/*
 * Opens the notifications and waits for a known message, so that the look doesn't show an empty
 * list.
 */
import openEntry from '../open-entry.mjs';
import signIn from '../sign-in.mjs';

// The user's notifications.
export default async function notifications(page, look) {
  await signIn(page);
  await openEntry(page, 'People', 'Notifications');
  await page.getByText('Please look at order').waitFor();
  await look('notifications');
}
