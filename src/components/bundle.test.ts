import '@angular/compiler';
import { beforeEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { startSession } from '../../test/session.ts';
import { closeFront, VeltoGlobal } from '../base/index.ts';
import { ComponentElement, ComponentLoader, openComponentPopup, openMyPlaces } from '../bridges/bundle/index.ts';
import { plugins } from './contributions.ts';
import { TestFormComponent } from './form-for-tests.ts';

beforeEach(() => {
  startSession('MAYA');
  plugins['test-form'] = async () => TestFormComponent;
});

async function open(targetId: string, parameters = {}): Promise<[ComponentElement, TestFormComponent]> {
  const loader = new ComponentLoader('test-form', targetId);
  loader.parameters = parameters;
  const element = new ComponentElement(loader);
  document.body.append(element.element);
  await element.open();
  return [element, loader.component as TestFormComponent];
}
const texts = () => [...document.querySelectorAll('.qv-root p')].map((one) => one.textContent!.trim()).sort();

test('the same component is open in several places, and each closes alone', async () => {
  const [first] = await open('a', { title: 'One' });
  // A screen on the way back keeps its component, even when another one has a target of the same name.
  first.element.remove();
  const [second] = await open('a', { title: 'Two' });
  const [third] = await open('b', { title: 'Three' });
  document.body.append(first.element);
  await expect.poll(texts).toEqual(['One', 'Three', 'Two']);
  first.dispose();
  expect(texts()).toEqual(['Three', 'Two']);
  second.dispose();
  third.dispose();
  expect(texts()).toEqual([]);
});

test('a component that is kept comes back as it was left, until the session ends', async () => {
  const openPlaces = async (note: string) => {
    const [element, component] = await open('places', { cacheComp: 'true' });
    const before = component.note;
    component.note = note;
    element.dispose();
    return before;
  };
  expect([await openPlaces('home'), await openPlaces('shop')]).toEqual(['', 'home']);
  VeltoGlobal.getInstance().setSignedIn(false);
  expect(await openPlaces('')).toBe('');
});

test('a component whose code could not be loaded opens when the network returns', async () => {
  plugins['test-form'] = vi.fn(async () => TestFormComponent).mockRejectedValueOnce(new Error('No code'));
  const [element] = await open('late', { title: 'Late' });
  expect(element.element.textContent).toContain('No code');
  window.dispatchEvent(new Event('online'));
  await expect.poll(texts).toEqual(['Late']);
  element.dispose();
});

test('a popup closes after its pages, and asks before it drops what was entered', async () => {
  const loader = new ComponentLoader('test-form', 'popup');
  openComponentPopup(loader);
  await expect.poll(() => loader.component).not.toBeNull();
  const component = loader.component as TestFormComponent;
  component.pages = 1;
  closeFront();
  await page.getByRole('textbox', { name: 'Note' }).fill('Call back');
  closeFront();
  await page.getByText('Cancel', { exact: true }).click();
  expect(component.note).toBe('Call back');
  await page.getByRole('button', { name: 'Close' }).click();
  await page.getByText('OK', { exact: true }).click();
  await vi.waitFor(() => expect(document.querySelector('.qv-root')).toBeNull());
});

test('My Places opens in a popup of its own', async () => {
  plugins['place-time-entity'] ??= async () => TestFormComponent;
  const popup = openMyPlaces();
  await expect.poll(() => document.querySelector('#veltoUserInfo-myPlacesPnl .qv-root')).not.toBeNull();
  popup.dispose();
});
