import signIn from '../sign-in.mjs';

// The assistant in the menu and over the page: a sentence, an intent's form, one that is not understood, a list.
export default async function assistant(page, look) {
  const press = (name) => page.getByRole('button', { name, exact: true }).last().click();
  const say = async (text) => {
    await page.getByRole('textbox', { name: 'Message' }).fill(text);
    await press('Send');
  };
  const shows = (text) => page.getByText(text).last().waitFor();
  await signIn(page);
  await page.waitForLoadState('networkidle');
  await page.getByRole('button', { name: 'Menu', exact: true }).first().click();
  await press('Assistant');
  await shows('What can I do for you?');
  await look('assistant in the menu');
  await say('show my open orders of Albion Stores');
  await shows('SO-1121');
  await press('Resize');
  await look('assistant');
  await say('New visit');
  await page.getByRole('textbox', { name: 'customer' }).fill('Alb');
  await press('Albion Stores');
  await look('assistant form');
  for (const name of ['tomorrow', 'Payment', 'Send']) {
    await press(name);
    // A second tap in the same place would count as the half of a double tap.
    await page.waitForTimeout(400);
  }
  await shows('is entered for');
  await say('flurb the customers');
  await shows('Did you mean?');
  await look('assistant proposals');
  await press('What I can do');
  await page.getByText('Price of an item').last().click();
  await look('assistant intents');
  await press('Done');
  await page.getByRole('textbox', { name: 'goods' }).waitFor();
  await page.waitForTimeout(400);
  await press('Back');
  await say('Go to visits');
  await page.getByRole('dialog', { name: 'Assistant' }).waitFor({ state: 'detached' });
  await look('assistant has opened a list');
}
