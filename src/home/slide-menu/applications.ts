/*
 * Fills the part of the slide menu where the user changes the application or the site. Both lists
 * go through `askCached`, are requested side by side and are drawn once both have settled, so one
 * that fails leaves the other usable. Every entry becomes a row in a collapsible group, and a tap
 * on it opens the screen that makes the change. `VeltoConstants` and `currentOwner` tell which row
 * is the current one; that mark disables the row and also opens its group.
 */
import { mdiChevronDown } from '@mdi/js';
import { getCommonParams, messageOf, openScreen, VeltoConstants, writeLog, type AppScreen } from '../../base/index.ts';
import { readApplicationGroups, readSites, type ApplicationEntry, type SiteEntry } from '../../contract/index.ts';
import { h, icon, Panel, TouchWidget, type Widget } from '../../kit/index.ts';
import { suiteAddress, tellFailure, type SuiteQuestion } from '../../net/index.ts';
import { askCached, requestServlet } from '../../objects/index.ts';
import { currentOwner } from '../../storage/index.ts';

/** Requests a list, or returns its copy on the device. */
const askForList = (
  name: string,
  servlet: string,
  parameters: Record<string, string>,
  request: Partial<SuiteQuestion> = {},
) =>
  askCached({
    servlet,
    parameters: { ...parameters, ...Object.fromEntries(getCommonParams()) },
    quiet: true,
    name: `${VeltoConstants.userId}_${name}`,
    ...request,
  });

async function loadGroups(): Promise<Map<string, ApplicationEntry[]>> {
  const parameters = { ACTION: 'GET_APPL_MST_INFO' };
  return readApplicationGroups(
    await askForList('APPL_MST_INFO', requestServlet, parameters, { method: 'POST', isRepeatable: true }),
  );
}

async function loadSites(): Promise<SiteEntry[]> {
  const { userId, userLevel } = VeltoConstants;
  const parameters = { userId, userLevel, ACTION: 'GET_SITES', FORM_NO: '0' };
  return readSites(await askForList('SITES', 'WebQXTAuthenticateServlet', parameters));
}

/**
 * The name is encoded because it becomes part of a path: "SFA" leads to
 * `images/nebulor/SFAwht.png`.
 */
function picture(name: string): HTMLElement {
  const addressOf = (file: string) => suiteAddress(`images/nebulor/${encodeURIComponent(file)}wht.png`);
  const image = h('img', { class: 'menu-application', src: addressOf(name), alt: '' });
  // `once` matters here: if the substitute picture is missing too, its own error must not set the
  // same address again and again.
  image.addEventListener('error', () => (image.src = addressOf('errMenu')), { once: true });
  return image;
}

/** Row of an application or a site. The current one is marked. */
function row(isCurrent: boolean, image: HTMLElement[], text: string, open: () => Promise<AppScreen>): Widget {
  const button = h(
    'button',
    { type: 'button', class: 'menu-row', 'aria-current': isCurrent && 'true', disabled: isCurrent },
    ...image,
    h('span', { class: 'appfeedStyle' }, text),
  );
  return new TouchWidget(button, () => void open().catch((error) => tellFailure(error)));
}

/** Lists the applications, by group, and the sites to which the user may change. */
export class WorkChoices extends Panel {
  constructor() {
    super(h('div', { class: 'menu-choices' }));
    void this.draw();
  }

  private async draw(): Promise<void> {
    // Without a network, a list that was never loaded is left out.
    const logFailure = (error: unknown) => void writeLog(messageOf(error));
    // Each request has its own `catch`, since `Promise.all` would otherwise drop both lists when
    // one fails. A failed list arrives as undefined, which the default and the `??` below turn
    // into an empty one.
    const [groups, sites = []] = await Promise.all([loadGroups().catch(logFailure), loadSites().catch(logFailure)]);
    // The menu may have been closed during the requests; rows are not added to a disposed panel.
    if (this.disposed) return;
    for (const [group, applications] of groups ?? [])
      this.addGroup(
        group,
        applications.map((application) => {
          const change = () => openScreen('changeApplication', application);
          return row(
            application.name === VeltoConstants.conApplNm,
            [picture(application.name)],
            application.description || application.name,
            change,
          );
        }),
      );
    // A single site leaves nothing to choose, so the group appears from two sites on.
    if (sites.length < 2) return;
    const current = currentOwner().siteCode;
    this.addGroup(
      'Site',
      sites.map((site) => row(site.code === current, [], site.description, () => openScreen('changeSite', site))),
    );
  }

  private addGroup(title: string, rows: Widget[]): void {
    const summary = h('summary', { class: 'appGrpDescription' }, title, icon(mdiChevronDown));
    const group = this.add(new Panel(h('details', {}, summary)));
    for (const row of rows) group.add(row);
    // The group of the current application is open.
    group.element.open = rows.some(({ element }) => element.ariaCurrent);
  }
}
