/*
 * Runs the patient's and the doctor's appointment screens in a browser against a test suite that
 * plays the server, and checks the small functions for times, places and days beside them. The
 * screen tests open a component with show, work it by roles and names as a user would, and then
 * look at the suite's bookings, its requests or the work kept on the device. A suite.try call
 * disturbs a coming request, so it has to stand before the press that sends it. Signing out
 * between two calls of show ends the session, which tells what the device has kept from what was
 * only in memory.
 */
import { application, show, startPage } from '../../core/for-tests.ts';
import { beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { bookingsOf } from '../../../../server/conversations/appointments.ts';
import type { TestSuite } from '../../../../server/for-tests.ts';
import { exportToWindow, VeltoGlobal } from '../../../base/index.ts';
import type { VisitHours } from '../../../contract/index.ts';
import { pageFunctions } from '../../../reports/component-dashboard/page-glue/index.ts';
import { ConfigMap } from '../../core/plugin-config.ts';
import { visitDaysOf } from './appointment-time.ts';
import { DoctorAppointmentComponent } from './appointment.ts';
import { DoctorFormService } from './doctor-form-service.ts';
import { PatientFamilyComponent } from './patient-family.ts';
import { to24Hours } from './times.ts';
import { DoctorVisitFormComponent } from './visit-form.ts';
import { visitPlaceOf } from './visit-place.ts';

let suite: TestSuite;
// The suite is replaced before each test, because several tests compare the complete list of
// bookings or requests. By default addAttachment returns null, so the family form shows no
// documents.
beforeEach(() => {
  suite = startPage({ addAttachment: () => null, mayCloseComponent: async () => true });
});

// Noon and midnight are the edge cases: 12 counts as 0 within its half of the day, so 12:00 AM
// gives 00:00 and 12:15 PM gives 12:15. An hour above 12 ignores its period, so 21:30 PM stays
// 21:30.
test.each([
  ['12:00 AM', '00:00'],
  ['12:15 PM', '12:15'],
  ['1:05 PM', '13:05'],
  ['9:30 pm', '21:30'],
  ['21:30', '21:30'],
  ['21:30 PM', '21:30'],
  ['24:00', ''],
  ['soon', ''],
])('%s is %s on the 24-hour clock', (text, time) => expect(to24Hours(text)).toBe(time));

/**
 * Builds one address component. The order of its types varies in the rows below, so a match must
 * not depend on which type comes first.
 */
const part = (long_name: string, ...types: string[]) => ({ long_name, types });
test.each([
  [
    'area and town',
    [part('Dock', 'political', 'sublocality'), part('Norwick', 'locality', 'political')],
    'Dock,Norwick',
  ],
  ['a town only', [part('12', 'street_number'), part('Norwick', 'locality', 'political')], 'Norwick,Norwick'],
  ['neither', [part('Uplands', 'administrative')], ' ,'],
  ['no address', undefined, 'The Quay'],
])('a visiting place with %s', (_, address_components, place) =>
  expect(visitPlaceOf({ name: 'The Quay', address_components })).toBe(place),
);

// Day 1 is Sunday. At 13:30 the hours until 12:30 PM are over and those until 2:00 PM are not, so
// the first Sunday has one entry. Monday has one, and the Sunday after it has both again. Adding
// 24 hours for each day could miss or repeat a date when the clocks change.
test('visiting hours that are over today are left out, and days follow each other when clocks change', () => {
  const hours = (DAY: number, TO_TIME: string) => ({ DAY, FROM_TIME: '8:00 AM', TO_TIME }) as VisitHours;
  // A Sunday on which clocks change in many countries
  const now = new Date(2027, 2, 28, 13, 30);
  const days = visitDaysOf({ VISITS: [hours(1, '12:30 PM'), hours(1, '2:00 PM'), hours(2, '9:00 AM')] }, now);
  expect(days.slice(0, 3).map(({ date, hours: { length } }) => `${date} ${length}`)).toEqual([
    '28/03/2027 1',
    '29/03/2027 1',
    '04/04/2027 2',
  ]);
});

/**
 * The exact match keeps "Add" from also finding "Add family member"; it has no effect on a regular
 * expression. If several buttons match, the last one in the page is pressed.
 */
const press = (name: string | RegExp) => page.getByRole('button', { name, exact: true }).last().click();

test('an appointment for a child that was just added is booked once', async () => {
  await show(DoctorAppointmentComponent, { pluginMetadata: new ConfigMap() });
  await page.getByRole('combobox', { name: 'Locality' }).fill('Norw');
  await page.getByRole('option', { name: /Norwick/ }).click();
  await page.getByRole('combobox', { name: 'Speciality' }).fill('Eyes');
  await page.getByRole('option', { name: /Eyes/ }).click();
  // No doctor fits both choices. Clearing the speciality widens the list again, so that Dr Kofi
  // Mensah can be pressed below.
  await expect.element(page.getByText(/^No doctor was found/)).toBeVisible();
  await page.getByRole('combobox', { name: 'Speciality' }).fill('');
  await userEvent.keyboard('{Escape}');
  await press(/^Dr Kofi Mensah/);
  await press(/^08:30 to 13:00/);
  await press('Add family member');
  await page.getByRole('textbox', { name: 'Name' }).fill('Ben <b>');
  await page.getByRole('combobox', { name: 'Relation' }).selectOptions('Son');
  await page.getByRole('combobox', { name: 'Gender' }).selectOptions('Male');
  await page.getByRole('textbox', { name: 'Date of birth' }).fill('2/5/2019');
  // The first save ends in an alert although the suite may have stored the child. The form must
  // keep its values, because the second press of "Add" sends them without any new typing.
  suite.try('half', { match: 'appointments/family' });
  await press('Add');
  await expect.element(page.getByRole('alert')).toBeVisible();
  await press('Add');
  await expect.element(page.getByRole('radio', { name: 'Son: Ben <b>' })).toBeChecked();
  // Three choices after two presses of "Add" show that the child was not listed twice.
  expect(page.getByRole('radio').elements()).toHaveLength(3);
  suite.try('half', { match: 'appointments/book' });
  await press('Book');
  await expect.element(page.getByRole('alert')).toBeVisible();
  await press('Book');
  await expect.element(page.getByText(/Your appointment with Dr Kofi Mensah on .* is booked\./)).toBeVisible();
  await press('OK');
  // The list must hold exactly one booking, although "Book" was pressed twice. PATIENT_REF_NO
  // shows that it is for the added child, and FROM_TIME has the server's form of the 08:30 on the
  // button.
  expect(bookingsOf(suite.company)).toEqual([
    expect.objectContaining({ SC_CODE: 'D102', FROM_TIME: '8:30 AM', LOCALITY_CODE: 'L2', PATIENT_REF_NO: '2' }),
  ]);
});

// Follows two doctors at once: the booking with the first stays unconfirmed while the second is
// booked and confirmed. Confirming one must remove only that doctor's entry from the device.
test('a booking whose answer got lost is there again, and counts once; another doctor gets one of his own', async () => {
  const open = () => show(DoctorAppointmentComponent, { pluginMetadata: new ConfigMap() });
  const bookedDoctors = () => bookingsOf(suite.company).map(({ SC_NAME }) => SC_NAME);
  await open();
  await press(/^Dr Kofi Mensah/);
  await press(/^08:30 to 13:00/);
  await page.getByRole('radio', { name: 'Daughter: Lina' }).click();
  suite.try('half', { match: 'appointments/book' });
  await press('Book');
  await expect.element(page.getByRole('alert')).toBeVisible();
  // Ends the session, so the notice after the next opening has to come from what was kept before
  // the answer got lost.
  VeltoGlobal.getInstance().setSignedIn(false);
  await open();
  await expect.element(page.getByText(/has not confirmed this appointment/)).toBeVisible();

  await press(/^Dr Arun Pillai/);
  await press(/^18:00 to 21:30/);
  await press('Book');
  await press('OK');
  // The first booking did reach the suite. The second has not replaced it, because another doctor
  // gets a new reference.
  expect(bookedDoctors()).toEqual(['Dr Kofi Mensah', 'Dr Arun Pillai']);
  await open();
  // The person is restored along with the booking. Repeating it for someone else would change the
  // appointment that may already exist.
  await expect.element(page.getByRole('radio', { name: 'Daughter: Lina' })).toBeChecked();
  await press('Book');
  await press('OK');
  // The repeated booking went out under its old reference, so the suite still counts two and not
  // three.
  expect(bookedDoctors()).toEqual(['Dr Kofi Mensah', 'Dr Arun Pillai']);
  // Once the last unconfirmed booking is gone, the entry is dropped from the device, so null is
  // found and not an empty list.
  expect(await pageFunctions.findWork('doctor-bookings')).toBeNull();
});

test('a booking that another tab has sent without an answer is repeated under its reference', async () => {
  await show(DoctorAppointmentComponent, { pluginMetadata: new ConfigMap() });
  await press(/^Dr Kofi Mensah/);
  await press(/^08:30 to 13:00/);
  // Takes the date from visitDaysOf, so that it has the form the app reads today. The late end
  // keeps the hours open if the test runs on a Sunday, and a booking for today is not over yet.
  const [day] = visitDaysOf({ VISITS: [{ DAY: 1, FROM_TIME: '8:00 AM', TO_TIME: '11:59 PM' } as VisitHours] });
  const appointment = { SC_CODE: 'D102', APPOINT_DATE: day!.date };
  // Stored after the screen has opened and the hours were chosen, so the reference is found only
  // if the bookings are read again just before sending.
  await pageFunctions.keepWork('doctor-bookings', [{ appointment, patientRefNo: '0', reference: '77' }]);
  await press('Book');
  await press('OK');
  const sent = suite.requests.filter(({ url }) => url.includes('appointments/book'));
  // The reference travels as randomStr. One request with 77 proves that the earlier reference was
  // used and no new one was drawn.
  expect(sent.map(({ url }) => new URLSearchParams(url.split('?')[1]).get('randomStr'))).toEqual(['77']);
});

test('a booking that was stored when dates had another form stops no other one', async () => {
  // This date does not fit the day-first form. Such a booking counts as still to come, so it has
  // to stay and must not make the reading of the others fail.
  const earlier = { appointment: { SC_CODE: 'D102', APPOINT_DATE: '2027-01-04' }, patientRefNo: '0', reference: '77' };
  await pageFunctions.keepWork('doctor-bookings', [earlier]);
  await show(DoctorAppointmentComponent, { pluginMetadata: new ConfigMap() });
  await press(/^Dr Arun Pillai/);
  await press(/^18:00 to 21:30/);
  await press('Book');
  await press('OK');
  expect(bookingsOf(suite.company).map(({ SC_NAME }) => SC_NAME)).toEqual(['Dr Arun Pillai']);
  expect(await pageFunctions.findWork('doctor-bookings')).toEqual([earlier]);
});

test('documents of a new family member still belong to him after the app has ended', async () => {
  // The parameters are spelled out so that the recorded calls are typed tuples, from which the
  // third and fourth values are picked below.
  const addAttachment = vi.fn(
    (_objName: string, _refSeries: string, _refId: string, _mayHaveDocuments: boolean) => null,
  );
  exportToWindow({ addAttachment });
  const refIds = () => addAttachment.mock.calls.map(([, , refId]) => refId);
  await show(PatientFamilyComponent);
  await expect.poll(refIds).toHaveLength(1);
  // Waits until the id is on the device. Ending the session earlier would test a race and not the
  // recovery.
  await expect.poll(() => pageFunctions.findWork('patient-family-documents')).toBe(refIds()[0]);
  VeltoGlobal.getInstance().setSignedIn(false);
  await show(PatientFamilyComponent);
  await expect.poll(refIds).toHaveLength(2);
  // After the form was left, another member gets documents of his own.
  await show(PatientFamilyComponent);
  await expect.poll(refIds).toHaveLength(3);
  // The first form is left after the session has ended, so its id returns in the second. The
  // second form is left within a session, so the third gets a new id.
  const [first, second, third] = refIds();
  expect([second === first, third === first]).toEqual([true, false]);
  // The server is asked for those that were added before, so that they show again.
  expect(addAttachment.mock.calls.map(([, , , mayHaveDocuments]) => mayHaveDocuments)).toEqual([false, true, false]);
});

test('what a doctor has not saved yet is there again after the session has ended', async () => {
  const open = () => show(DoctorVisitFormComponent, { pluginMetadata: new ConfigMap() });
  // Locators search anew at each use, so these two also find the fields of the form that is opened
  // later.
  const [friday, name] = [page.getByRole('checkbox', { name: 'Friday' }), page.getByRole('textbox', { name: 'Name' })];
  await open();
  await friday.click();
  await name.fill('Dr Maya');
  const works = () => Promise.all(['doctor-visits', 'doctor-contact'].map((one) => pageFunctions.findWork(one)));
  // Friday has the id 6. Both halves of the form are kept under names of their own, and both must
  // have arrived before the session ends.
  await expect.poll(works).toMatchObject([{ visitDays: [6] }, { values: { SC_NAME: 'Dr Maya' } }]);
  VeltoGlobal.getInstance().setSignedIn(false);
  await open();
  await expect.element(friday).toBeChecked();
  await expect.element(name).toHaveValue('Dr Maya');
});

test('what a doctor types while his details are being saved stays, and is not taken for saved', async () => {
  await show(DoctorVisitFormComponent, { pluginMetadata: new ConfigMap() });
  const name = page.getByRole('textbox', { name: 'Name' });
  await name.fill('Dr Maya');
  suite.try('delay', { milliseconds: 300 });
  // Enter submits "Dr Maya", and the rest is typed while the delayed answer is still on its way.
  await userEvent.keyboard('{Enter} L');
  await press('OK');
  await expect.element(name).toHaveValue('Dr Maya L');
  await expect.poll(() => pageFunctions.findWork('doctor-contact')).toMatchObject({ values: { SC_NAME: 'Dr Maya L' } });
});

test.each([
  ['nothing', '', 'Your visiting hours are saved.'],
  ['a sentence', 'They count from Monday.', 'They count from Monday.'],
])('visiting hours are saved when the suite answers %s', async (_, answer, message) => {
  // Takes the service from the injector without a screen. The fallback text below is the one that
  // the form uses for an empty message.
  const service = (await application()).injector.get(DoctorFormService);
  exportToWindow({ askSuite: async () => answer });
  expect((await service.saveDoctorDetails({})) || 'Your visiting hours are saved.').toBe(message);
});

test('what a doctor has entered is there again, and patients find him', async () => {
  await show(DoctorVisitFormComponent, { pluginMetadata: new ConfigMap() });
  await page.getByRole('checkbox', { name: 'Monday' }).click();
  await page.getByRole('searchbox').fill('albion');
  await press('Find the place');
  await expect.element(page.getByText('Harbour Street,Port Ellery').first()).toBeVisible();
  // Types the whole time into the hours field, then clicks the minutes so that the focus leaves
  // it.
  const enter = async (name: string, text: string) => {
    await page.getByRole('textbox', { name: `${name}, hours` }).fill(text);
    await page.getByRole('textbox', { name: `${name}, minutes` }).click();
  };
  await enter('From', '17:00');
  // 9:15 becomes 09:15, which is before 17:00, so the form must refuse to save.
  await enter('To', '9:15');
  await press('Save');
  await expect.element(page.getByRole('alert')).toHaveTextContent('The visiting hours end before they begin.');
  await enter('To', '19:15');
  await press('Save');
  await press('OK');
  await show(DoctorVisitFormComponent, { pluginMetadata: new ConfigMap() });
  await expect.element(page.getByRole('checkbox', { name: 'Monday' })).toBeChecked();
  await expect.element(page.getByRole('textbox', { name: 'To, hours' })).toHaveValue('19');
  // Changes to the patient's side: the saved hours must appear there under the doctor's name.
  await show(DoctorAppointmentComponent, { pluginMetadata: new ConfigMap() });
  await press(/^Maya Lindqvist/);
  await expect.element(page.getByText('17:00 to 19:15')).toBeVisible();
});
