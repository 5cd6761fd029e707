/*
 * Works through four entries under People in turn: places, invitations, booking an appointment,
 * and visiting hours. The first three end with Back, so that `openEntry` can start the next. The
 * dialogs opened on the way are closed in the reverse order of their opening, and a missed one
 * would leave the following buttons covered or absent. Of the forms, only the appointment is
 * followed through to a confirmation.
 */
import openEntry from '../open-entry.mjs';
import signIn from '../sign-in.mjs';

// The user's places, people whom he invites, and appointments with doctors, for the patient and for the doctor.
export default async function places(page, look) {
  const press = (name) => page.getByRole('button', { name, exact: true }).filter({ visible: true }).last().click();
  // Unlike `press`, this takes part of a name or a pattern, for rows whose names go on after the
  // part that is known.
  const open = (name) => page.getByRole('button', { name }).filter({ visible: true }).last().click();
  // Types into the last box with that label and takes the first option offered, whatever its text.
  // The search text must therefore be narrow enough to bring the wanted one to the top.
  const pick = async (label, text) => {
    const box = page.getByRole('combobox', { name: label }).last();
    await box.fill(text);
    await page.getByRole('option').first().click();
  };
  await signIn(page);
  await openEntry(page, 'People', 'My Places');
  await open(/^Home/);
  await page.getByRole('button', { name: 'H Home' }).waitFor();
  await look('my places');
  await press('Map');
  await page.getByRole('button', { name: 'C Albion Stores' }).click();
  await page.getByRole('button', { name: 'EDIT' }).waitFor();
  await look('my places map');
  await press('Add New');
  await pick('Name', 'cedar');
  // A fixed pause of half a second, since no element is named here whose arrival would show that
  // the choice has been taken in.
  await page.waitForTimeout(500);
  await look('new place');
  await press('Delete');
  await press('Back');

  await openEntry(page, 'People', 'User Invitation');
  await open(/^Tess Okafor/);
  await look('invitation');
  await press('New password');
  await page.getByLabel(/New password of/).fill('Welcome1');
  await look('new password');
  await press('Close');
  await press('OK');
  await press('Cancel');
  await press('Invite');
  await page.getByLabel('First name').fill('Ada');
  await press('Invite');
  await look('new invitation');
  await press('Cancel');
  await press('OK');
  await press('Back');

  await openEntry(page, 'People', 'Doctor Appointment');
  await open(/^Dr Ines Moreau/);
  await open(/09:00 to 12:30/);
  await look('appointment');
  await press('Add family member');
  await page.getByRole('textbox', { name: 'Name' }).waitFor();
  await look('family member');
  await press('Close');
  await press('Book');
  await page.getByText(/is booked/).waitFor();
  await press('OK');
  await press('Back');

  await openEntry(page, 'People', 'Doctor Visiting Hours');
  await page.getByRole('checkbox', { name: 'Monday' }).check();
  await page.getByRole('searchbox', { name: /^Find the place/ }).fill('albion');
  await press('Find the place');
  // The name may be longer than "Port Ellery" and several places may match, so one is enough to
  // show that the search has answered.
  await page.getByRole('button', { name: 'Port Ellery', exact: false }).first().waitFor();
  await look('visiting hours');
}
