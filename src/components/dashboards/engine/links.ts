import { ChangeDetectionStrategy, Component, Injectable, input } from '@angular/core';
import { plainAlert } from '../../../base/index.ts';
import {
  keyColumnsOf,
  type ComponentInstance,
  type DashboardLink,
  type DashboardRow,
} from '../../../contract/index.ts';
import { MessageComponent } from '../../core/message.ts';
import { openOverlay } from '../../core/open-overlay.ts';
import { page } from '../../core/page.ts';
import { textIn } from './rows.ts';

/** The element in an overlay that the target of a link is opened in. */
@Component({
  selector: 'qv-link-target',
  imports: [MessageComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
  styles: `
    :host,
    .popup-overlay-containt {
      display: block;
      height: 100%;
    }
  `,
  template: `
    <div class="popup-overlay-containt" [id]="id()">
      <qv-message [loading]="true" />
    </div>
  `,
})
class LinkTargetComponent {
  readonly id = input.required<string>();
}

let overlays = 0;

/** Follows the links of dashboards: to a screen of the app, a function of the page, or a component in an overlay. */
@Injectable({ providedIn: 'root' })
export class DashboardLinks {
  /**
   * Opens a screen of the app over the page and its overlays. Back leads to them again. Resolves to false if none
   * opens.
   */
  invokeDashboardLink(linkInfo: DashboardLink, record: DashboardRow | null, objName: string): Promise<boolean> {
    const key = record ? keyColumnsOf(linkInfo).map((column) => `${textIn(record, column)}:`) : [];
    return page.invokeDashboardLink({
      linkInfo,
      pkFieldValue: key.join(''),
      objName,
      isAnyRowSelected: true,
      feedData: record ? JSON.stringify(record).replace(/[{}"]/g, '').trim() : '',
      record: record ?? undefined,
    });
  }

  /** Runs the function of a link that was made in the page. A function that metadata only names is not run. */
  invokeClientLink(link: DashboardLink): void {
    if (typeof link.handler === 'function') link.handler(link);
    else plainAlert('This link needs a newer version of the app.');
  }

  /** Opens a component in an overlay, until the user closes this or the component emits `{ id: 'close' }`. */
  invokeComponentLink(link: DashboardLink, record: DashboardRow | null, data: unknown): void {
    const { TargetObject: name, LinkForm, LinkTitle, callBack } = link;
    if (LinkForm !== 'DASHBOARD' && LinkForm !== 'LINK')
      return plainAlert('This link needs a newer version of the app.');
    const targetId = `${name}_popup${overlays++ || ''}`;
    let component: ComponentInstance | null | undefined = null;
    const overlay = openOverlay(LinkTargetComponent, {
      title: LinkTitle,
      inputs: { id: targetId },
      size: 'page',
      goBack: () => component?.goBack?.() ?? false,
      mayClose: () => page.mayCloseComponent(component ?? null),
    });
    const isDashboard = LinkForm === 'DASHBOARD';
    const settings = { componentName: name, targetId, cacheComp: false, data, feedData: record ?? undefined };
    const loading = isDashboard
      ? page.loadComponentDashboard(name, JSON.stringify(settings))
      : page.loadComponent(targetId, JSON.stringify(settings), (event) => {
          callBack?.(event);
          if ((event as { id?: string } | null)?.id === 'close') overlay.close();
        });
    void loading.then((opened) => {
      component = opened;
      // The page has shown the user the reason.
      if (opened === undefined) overlay.close();
    });
    void overlay.closed.then(() => {
      if (isDashboard) page.detroyDashboard(name, targetId);
      else page.destroyComponent(name, targetId);
    });
  }
}
