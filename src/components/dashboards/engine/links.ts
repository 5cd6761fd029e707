import {
  ChangeDetectionStrategy,
  Component,
  effect,
  inject,
  Injectable,
  Injector,
  input,
  output,
  untracked,
  type Signal,
} from '@angular/core';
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
      <qv-message [loading]="true" [failure]="failure()" (retry)="retry.emit()" />
    </div>
  `,
})
class LinkTargetComponent {
  readonly id = input.required<string>();
  /** The reason why the data for the target are missing. */
  readonly failure = input('');
  readonly retry = output<void>();
}

/** The tile that a link belongs to. Its data are null until they have loaded. */
export interface LinkedTile {
  data: Signal<object | null>;
  failure: Signal<string>;
  tryAgain: () => void;
}

let overlays = 0;

/** Follows the links of dashboards: to a screen of the app, a function of the page, or a component in an overlay. */
@Injectable({ providedIn: 'root' })
export class DashboardLinks {
  private readonly injector = inject(Injector);

  /**
   * Opens a screen of the app over the page and its overlays. Back leads to them again. Resolves to false if none
   * opens.
   */
  invokeDashboardLink(linkInfo: DashboardLink, record: DashboardRow | null, objName: string): Promise<boolean> {
    const key = record ? keyColumnsOf(linkInfo).map((column) => `${textIn(record, column)}:`) : [];
    // The page takes the key as "C100:S1:", and the record also as a text: "cust_code:C100,site:S1".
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

  /**
   * Opens a component in an overlay, until the user closes this or the component emits `{ id: 'close' }`. The component
   * gets the record and the data of the tile. It waits for the data, unless there is a record.
   */
  invokeComponentLink(link: DashboardLink, record: DashboardRow | null, tile: LinkedTile | null): void {
    const { TargetObject: name, LinkForm, LinkTitle, callBack } = link;
    if (LinkForm !== 'DASHBOARD' && LinkForm !== 'LINK')
      return plainAlert('This link needs a newer version of the app.');
    const targetId = `${name}_popup${overlays++ || ''}`;
    let component: ComponentInstance | null | undefined = null;
    const overlay = openOverlay(LinkTargetComponent, {
      title: LinkTitle,
      inputs: { id: targetId, failure: tile?.failure ?? '' },
      outputs: { retry: () => tile?.tryAgain() },
      size: 'page',
      goBack: () => component?.goBack?.() ?? false,
      mayClose: () => page.mayCloseComponent(component ?? null),
    });
    const isDashboard = LinkForm === 'DASHBOARD';
    const load = async (data: object | null) => {
      const feedData = record ?? undefined;
      const settings = JSON.stringify({ componentName: name, targetId, cacheComp: false, data, feedData });
      component = await (isDashboard
        ? page.loadComponentDashboard(name, settings)
        : page.loadComponent(targetId, settings, (event) => {
            callBack?.(event);
            if ((event as { id?: string } | null)?.id === 'close') overlay.close();
          }));
      // The page has shown the user the reason.
      if (component === undefined) overlay.close();
    };
    const data = tile?.data() ?? null;
    if (data || record || !tile) void load(data);
    else {
      const waiting = effect(
        () => {
          const loadedData = tile.data();
          if (!loadedData) return;
          waiting.destroy();
          untracked(() => void load(loadedData));
        },
        { injector: this.injector },
      );
      void overlay.closed.then(() => waiting.destroy());
    }
    void overlay.closed.then(() => {
      if (isDashboard) page.detroyDashboard(name, targetId);
      else page.destroyComponent(name, targetId);
    });
  }
}
