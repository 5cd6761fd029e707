import { Dialog, DialogRef, DIALOG_DATA } from '@angular/cdk/dialog';
import { ChangeDetectionStrategy, Component, inject, Injectable } from '@angular/core';
import { plainAlert } from '../../../base/index.ts';
import { keyColumnsOf, type DashboardLink, type DashboardRow } from '../../../contract/index.ts';
import { page } from '../../core/page.ts';
import { textIn } from './rows.ts';

/** Covers the page; the target renders into its element. */
@Component({
  selector: 'qv-link-overlay',
  changeDetection: ChangeDetectionStrategy.OnPush,
  styles: `
    :host {
      display: flex;
      flex-direction: column;
      height: 100%;
      padding: var(--inset-top) 0 var(--inset-bottom);
      background: var(--ground);
    }
    .qv-overlay-bar {
      display: flex;
      align-items: center;
      padding-left: var(--space-3);
      color: var(--on-theme);
      background: var(--theme);
    }
    .qv-overlay-title {
      flex: 1;
      font-size: var(--text-bar);
      font-weight: 700;
    }
    .popup-overlay-close {
      width: 44px;
      height: 44px;
      border: 0;
      color: inherit;
      background: none;
      font-size: var(--text-xl);
      line-height: 1;
      cursor: pointer;
    }
    .popup-overlay-containt {
      flex: 1;
      min-height: 0;
      overflow: auto;
    }
  `,
  template: `
    <div class="qv-overlay-bar">
      <span class="qv-overlay-title">{{ data.title }}</span>
      <button type="button" class="popup-overlay-close" aria-label="Close" (click)="dialog.close()">x</button>
    </div>
    <div class="popup-overlay-containt" [id]="data.id"></div>
  `,
})
export class LinkOverlayComponent {
  protected readonly data = inject<{ id: string; title: string }>(DIALOG_DATA);
  protected readonly dialog = inject(DialogRef);
}

let overlays = 0;

/** Carries out the links of dashboards: out to the app, or to a component over the page. */
@Injectable({ providedIn: 'root' })
export class DashboardLinks {
  private readonly dialog = inject(Dialog);

  /** What the app opens takes the place of the page, so that nothing may lie over it. */
  async invokeDashboardLink(linkInfo: DashboardLink, record: DashboardRow | null, objName: string): Promise<void> {
    const key = record ? keyColumnsOf(linkInfo).map((column) => `${textIn(record, column)}:`) : [];
    const hasOpened = await page.invokeDashboardLink({
      linkInfo,
      pkFieldValue: key.join(''),
      objName,
      isAnyRowSelected: true,
      feedData: record ? JSON.stringify(record).replace(/[{}"]/g, '').trim() : '',
    });
    if (hasOpened) this.dialog.closeAll();
  }

  /** Links that are made in the page bring a function. One that metadata only names is not run. */
  invokeClientLink(link: DashboardLink): void {
    if (typeof link.handler === 'function') link.handler(link);
    else plainAlert('This link needs a newer version of the app.');
  }

  /** Each overlay closes by itself, and its own target ends with it. */
  invokeComponentLink(link: DashboardLink, record: DashboardRow | null, data: unknown): void {
    const { TargetObject: name, LinkForm, LinkTitle, callBack } = link;
    const targetId = `${name}_popup${overlays++ || ''}`;
    const overlay = this.createOverlay(targetId, LinkTitle);
    const settings = { componentName: name, targetId, cacheComp: false, data, feedData: record ?? undefined };
    const isDashboard = LinkForm === 'DASHBOARD';
    if (isDashboard) void page.loadComponentDashboard(name, JSON.stringify(settings));
    else if (LinkForm === 'LINK') void page.loadComponent(name, JSON.stringify(settings), callBack);
    overlay.closed.subscribe(() => {
      if (isDashboard) page.detroyDashboard(name);
      else if (LinkForm === 'LINK') page.destroyComponent(name);
    });
  }

  private createOverlay(id: string, title: string): DialogRef<unknown, LinkOverlayComponent> {
    return this.dialog.open(LinkOverlayComponent, {
      data: { id, title },
      width: '100%',
      height: '100%',
      maxWidth: '100%',
      ariaLabel: title,
    });
  }
}
