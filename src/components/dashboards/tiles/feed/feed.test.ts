/*
 * Mounts the feed in a real browser page and drives it as a user would, by its switches and
 * buttons. The first test follows a status through a save that is taken, a save made elsewhere and
 * one that is refused. The second checks what leaves the component when markup over all rows opens
 * a tile or follows a link. `tile` builds the input for both.
 */
import { show, startPage } from '../../../core/for-tests.ts';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { exportToWindow } from '../../../../base/index.ts';
import type { DashboardRow, FeedDefinition } from '../../../../contract/index.ts';
import { pageFunctions } from '../../../../reports/component-dashboard/page-glue/index.ts';
import { saveStatus } from '../../engine/record-status.ts';
import { FeedComponent } from './feed.ts';

const alert = vi.fn();
beforeEach(() => {
  startPage();
  vi.spyOn(window, 'alert').mockImplementation(alert);
});
afterEach(() => {
  vi.restoreAllMocks();
});

const links = [{ LinkType: '1', LinkTitle: 'Open', TargetObject: 'customer' }];
/**
 * The place of the markup decides what is tested: `template` here is drawn once for each row,
 * while a `template` inside `feed` is drawn once over all rows.
 */
const tile = (data: DashboardRow[], feed: FeedDefinition, template = '') => ({
  reportData: {
    ...{ id: 'f', kind: 'feed-component', title: 'Outlets', obj_name: 'customer' },
    template,
    feed,
    data: { data },
  },
});

test('a status is saved at once, and a refusal sets it back', async () => {
  const rows = ['C1001', 'C1013'].map((CODE) => ({ CODE, CURR_STATUS: 'Y' }));
  // The markup reads the status through `feedData` but `UPD_STATUS` from the row itself, so both
  // ways to a row's values are covered.
  await show(FeedComponent, tile(rows, { key: 'CODE' }, '{{CODE}} {{feedData.CURR_STATUS}} {{UPD_STATUS}}'));
  const [first, held] = ['C1001', 'C1013'].map((code) => page.getByRole('switch', { name: `In use: ${code}` }));
  await first!.click();
  await expect.element(page.getByText('C1001 N true')).toBeVisible();
  await expect.element(first!).toHaveAttribute('aria-checked', 'false');
  // The switch is enabled again only when its key has left `saving`, so the first save is over
  // before the next step.
  await expect.element(first!).toBeEnabled();
  // The suite may also answer a save by nothing.
  exportToWindow({ askSuite: async () => '' });
  // Called past the switch, as another tile would do it: the feed can learn of this only through
  // `savedStatuses`.
  await saveStatus('customer', 'C1001', true);
  exportToWindow({ askSuite: pageFunctions.askSuite });
  await expect.element(first!).toHaveAttribute('aria-checked', 'true');
  await held!.click();
  await expect.poll(() => alert.mock.calls.flat().join()).toContain('is on hold');
  await expect.element(held!).toHaveAttribute('aria-checked', 'true');
  await expect.element(held!).toBeEnabled();
  // The exact text has no "true" after it, which shows that the whole former row is back, without
  // `UPD_STATUS`, and not just its status.
  await expect.element(page.getByText('C1013 Y', { exact: true })).toBeVisible();
});

test('markup over all rows opens tiles and follows links', async () => {
  const [onDrillDown, onPerformAction] = [vi.fn(), vi.fn()];
  const template =
    '<ng-container *ngFor="let row of context"><button (click)="onDrillDown(\'card\', row, \'CODE\')">{{row.CODE}}</button>' +
    '<button (click)="performAction(\'Open\', row)">Go {{row.CODE}}</button></ng-container>';
  const row = { CODE: 'C1002' };
  await show(FeedComponent, { ...tile([row], { links, template }), onDrillDown, onPerformAction });
  await page.getByRole('button', { name: 'C1002', exact: true }).click();
  expect(onDrillDown).toHaveBeenCalledWith({ linkMetadata: 'card', column: 'CODE', value: 'C1002', rowData: row });
  await page.getByRole('button', { name: 'Go C1002' }).click();
  expect(onPerformAction).toHaveBeenCalledWith({ ...links[0], feedData: row });
});
