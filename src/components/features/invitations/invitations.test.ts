/*
 * Checks invitations at three levels: the password validator by itself, the whole component in the
 * browser, and the service under faked timers. The component tests fill in the form, let chosen
 * requests go wrong, and then read the rows, the alerts or the records of the test suite, which is
 * started anew before each test. Validator and service come from the injector of the application,
 * so they run with their real dependencies.
 */
import { application, show, startPage } from '../../core/for-tests.ts';
import { beforeEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import type { TestSuite } from '../../../../server/for-tests.ts';
import { busyStack, VeltoGlobal } from '../../../base/index.ts';
import { passwordDigest } from '../../../contract/index.ts';
import { pageFunctions } from '../../../reports/component-dashboard/page-glue/index.ts';
import { ConfigMap } from '../../core/plugin-config.ts';
import { UserInvitationService } from './invitation-service.ts';
import { UserInvitationComponent } from './invitations.ts';
import { NewPasswordValidator, PasswordRuleService } from './password-rules.ts';

let suite: TestSuite;
// No component is shown here, because some tests need only a service. Closing is always allowed,
// so that no question gets in the way.
beforeEach(() => {
  suite = startPage({ mayCloseComponent: async () => true });
});

// The codes are the keys of the validator's result. An empty text breaks all four rules, while
// null breaks only the first and the fourth. A name or the user code counts even inside a longer
// word and in other letter case.
test.each([
  ['Velvet7', []],
  ['velvet7', ['error4']],
  ['Velvet 7', ['error1']],
  ['Vel7v', ['error1']],
  ['Velvet{7', ['error1']],
  ['Velvet[7', []],
  ['myPassWord7', ['error3']],
  ['xTESSx7', ['error2']],
  ['7Okaforx', ['error2']],
  ['', ['error1', 'error2', 'error3', 'error4']],
  [null, ['error1', 'error4']],
])('the password %j breaks %j', async (value, broken) => {
  const { injector } = await application();
  // The rules compare the password with this user, so it must be set before validate is called.
  injector.get(PasswordRuleService).user = { userCode: 'TESS', firstName: 'Tess', middleName: '', lastName: 'Okafor' };
  // An Angular validator returns null when there is no error, which is turned into an empty list
  // of codes here.
  expect(Object.keys(injector.get(NewPasswordValidator).validate({ value }) ?? {})).toEqual(broken);
});

/**
 * "Invite" stands on the list as well as in the form; the last one belongs to the form once that
 * is open.
 */
const press = (name: string | RegExp) => page.getByRole('button', { name, exact: true }).last().click();
const rows = () => [...document.querySelectorAll('li')].map((one) => one.textContent!.replace(/\s+/g, ' ').trim());
/**
 * Opens a choice and picks a row in its dialog. Some dialogs close with the pick and others wait
 * for Done, so that button is pressed only if it is there.
 */
const choose = async (name: string | RegExp, row: string) => {
  await press(name);
  await page.getByRole('dialog').getByText(row).click();
  const done = page.getByRole('button', { name: 'Done' });
  if (await done.query()) await done.click();
};

test('an invitation that is sent again counts once, and one that is refused stays open', async () => {
  await show(UserInvitationComponent, { pluginMetadata: new ConfigMap() });
  await press('Invite');
  await page.getByLabelText('Invite as').selectOptions('Customer');
  // Two entries are wrong on purpose: the address has no dot after the @, and the number has ten
  // digits but begins with 5.
  const entered = { 'First name': 'Ada', 'Last name': 'Moss', 'E-mail': 'ada@moss', 'Mobile number': '5820010203' };
  for (const [name, text] of Object.entries(entered)) await page.getByLabelText(name).fill(text);
  await choose(/^Profile/, 'Guests from other companies');
  await choose(/^Site/, 'Harbour Depot');
  await choose(/^Record/, 'Cedar & Sons');
  await press('Invite');
  const faults = () => [...document.querySelectorAll('[role=alert]')].map((one) => one.textContent!.trim());
  await expect
    .poll(faults)
    .toEqual(['This is not an e-mail address.', 'A mobile number has ten digits and begins with 6, 7, 8 or 9.']);
  await page.getByLabelText('E-mail').fill('ada@moss.example');
  // The blank is accepted, since the number has ten digits without it.
  await page.getByLabelText('Mobile number').fill('98200 10203');
  suite.try('half', { match: 'userInvitation/add' });
  await press('Invite');
  await expect
    .poll(() => rows().filter((row) => row.startsWith('Ada Moss')))
    .toEqual([expect.stringMatching(/Waiting$/)]);
  // Counting the mails shows that the invitation was carried out once, which the single row alone
  // would not prove.
  expect(suite.company.sent.filter(({ to }) => to === 'ada@moss.example')).toHaveLength(1);

  await press(/^Ada Moss/);
  suite.try('errors', { match: 'userInvitation/status' });
  await press('Withdraw');
  await press('OK');
  await expect.poll(() => faults().join()).toContain('The server refused this.');
  // The invitation has stayed open after the refusal, so it can be withdrawn from the same place.
  await press('Withdraw');
  await expect.poll(() => rows()[0]).toMatch(/^Ada Moss.*Withdrawn$/);
});

test.each([
  ['ann.b@mail.my-company.com', true],
  ['a.b+c@x-y.co', true],
  ['ada@moss', false],
])('%s as an e-mail address: %s', async (address, isAccepted) => {
  await show(UserInvitationComponent, { pluginMetadata: new ConfigMap() });
  await press('Invite');
  await page.getByLabelText('E-mail').fill(address);
  // The first name is still empty, so this press only makes the faults appear and no invitation is
  // sent.
  await press('Invite');
  await expect.element(page.getByText('Please fill in "First name".')).toBeVisible();
  // Read after the other fault has become visible. Before that, a missing message would only mean
  // that the form had not been checked yet.
  expect(document.body.textContent.includes('This is not an e-mail address.')).toBe(!isAccepted);
});

test('an unfinished invitation is there again after the session has ended', async () => {
  await show(UserInvitationComponent, { pluginMetadata: new ConfigMap() });
  await press('Invite');
  await page.getByLabelText('First name').fill('Ada');
  await choose(/^Site/, 'Harbour Depot');
  const work = () => pageFunctions.findWork('user-invitation');
  // The values must have been stored before the session ends, or there would be nothing to bring
  // back.
  await expect.poll(work).toMatchObject({ values: { names: { siteCode: 'Harbour Depot' } } });
  VeltoGlobal.getInstance().setSignedIn(false);
  // Shows a new component, so the first name and the site below come from the stored work.
  await show(UserInvitationComponent, { pluginMetadata: new ConfigMap() });
  await press('Invite');
  await expect.element(page.getByLabelText('First name')).toHaveValue('Ada');
  await expect.element(page.getByRole('button', { name: 'Site: Harbour Depot' })).toBeInTheDocument();
});

test('a person who has accepted gets a new password that meets all rules', async () => {
  await show(UserInvitationComponent, { pluginMetadata: new ConfigMap() });
  await press(/^Tess Okafor/);
  await press('New password');
  // Counts the rules that are marked as met, out of four.
  const met = () => document.querySelectorAll('[aria-label=Rules] .qv-password-met').length;
  const type = (text: string) => page.getByLabelText('New password of').fill(text);
  // Nothing is marked while the field is empty.
  expect(met()).toBe(0);
  // Contains the person's name, so one rule stays broken and three are met.
  await type('Tess7Tess');
  await expect.poll(met).toBe(3);
  await type('Velvet7');
  await expect.poll(met).toBe(4);
  await press('Save');
  await expect.element(page.getByRole('alert')).toHaveTextContent('The two passwords are not the same.');
  await page.getByLabelText('Repeat the password').fill('Velvet7');
  await press('Save');
  await press('OK');
  // The suite keeps a digest, so the expected one is computed from the same password.
  expect(suite.company.users.find(({ code }) => code === 'TESS')!.passwordDigest).toBe(passwordDigest('Velvet7'));
  // Looks through the address and the body of all recorded requests: the password itself must not
  // appear in them.
  expect(suite.requests.filter(({ url, body }) => `${url}${body}`.includes('Velvet7'))).toEqual([]);
});

test('the page waits while an invitation is withdrawn, until the user gives that up', async () => {
  const service = (await application()).injector.get(UserInvitationService);
  // Only setTimeout is replaced, so promises still settle by themselves while the test decides
  // when time passes.
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  try {
    suite.try('never', { match: 'userInvitation/status' });
    // The expectation is attached before the call is given up, so the rejection is already handled
    // when it comes. It is awaited only later, because the call cannot end before the user leaves.
    const ending = expect(service.updateInviteStatus('10232', 'C', '1')).rejects.toThrow('has not answered yet');
    expect(busyStack.info).toBe('Saving');
    // Moves the clock on by eight seconds without waiting for them.
    vi.advanceTimersByTime(8000);
    busyStack.leave('Cancel');
    await ending;
    // Giving up must also take the entry off the stack, or the page would stay busy.
    expect(busyStack.size).toBe(0);
  } finally {
    // Runs even when an expectation fails, so that later tests do not inherit a clock that stands
    // still.
    vi.useRealTimers();
  }
});
