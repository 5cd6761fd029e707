import {
  ChangeDetectionStrategy,
  Component,
  DestroyRef,
  effect,
  inject,
  input,
  output,
  signal,
  untracked,
} from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import type { ContentAnswer, DashboardLink, PluginConfig } from '../../../contract/index.ts';
import { MessageComponent } from '../../core/message.ts';
import { openOverlay, type OpenOverlay } from '../../core/open-overlay.ts';
import { page } from '../../core/page.ts';
import { ConfigMap } from '../../core/plugin-config.ts';
import { compDataOf, type PluginComponent } from '../../core/plugin-host.ts';
import { DashboardLinks } from '../../dashboards/engine/links.ts';
import { LinksMenuComponent } from '../../dashboards/page/links-menu.ts';
import { AssociationComponent } from './association/association.ts';
import { ContentService } from './content-service.ts';
import { ContentHomeComponent } from './home.ts';
import { ContentSandbox } from './sandbox.ts';

/** The data of a tile that shows the library. */
export interface LibraryResponse {
  data: ContentAnswer;
  /** Links of the tile itself. */
  links?: DashboardLink[];
}

/**
 * The content library, as a tile of a dashboard or as a screen. A screen has no `response`: it loads its documents
 * itself and shows its own links.
 */
@Component({
  selector: 'content-library',
  imports: [ContentHomeComponent, LinksMenuComponent, MessageComponent],
  providers: [ContentSandbox, ContentService],
  changeDetection: ChangeDetectionStrategy.OnPush,
  styles: `
    :host {
      display: block;
      container: library / inline-size;
    }
    .qv-library-alone {
      padding: var(--space-3);
    }
    .qv-library-note {
      margin: 0 0 var(--space-2);
      color: var(--ink-soft);
    }
  `,
  template: `
    <div [class.qv-library-alone]="!response()">
      @if (!response()) {
        @if (sandbox.isCopy()) {
          <p class="qv-library-note">Without a network: as it was last seen.</p>
        }
        <qv-message
          [loading]="!sandbox.contentList$() && !sandbox.fault()"
          [failure]="sandbox.fault()"
          (retry)="load()"
        />
      }
      <content-home>
        @if (!response()) {
          <qv-links-menu [links]="links()" (choose)="openLink($event)" />
        }
      </content-home>
    </div>
  `,
})
export class ContentLibraryComponent implements PluginComponent {
  readonly pluginMetadata = input<PluginConfig>(new ConfigMap());
  readonly response = input<LibraryResponse>();
  readonly selected = output<unknown>();
  readonly onContentAttached = output<void>();
  readonly onLinksCreation = output<DashboardLink[]>();
  readonly onFilePreview = output<DashboardLink>();

  protected readonly sandbox = inject(ContentSandbox);
  private readonly dashboardLinks = inject(DashboardLinks);
  protected readonly links = signal<DashboardLink[]>([]);
  private overlay: OpenOverlay | null = null;

  constructor() {
    effect(() => {
      const response = this.response();
      untracked(() => {
        if (response) this.sandbox.setReponse(response.data);
        this.sandbox.setUserRights(response);
      });
    });
    this.sandbox.onContentAttached.pipe(takeUntilDestroyed()).subscribe(() => {
      if (!this.response()) void this.load();
      this.onContentAttached.emit();
    });
    this.sandbox.onLinksCreation.pipe(takeUntilDestroyed()).subscribe((links) => {
      this.links.set(links);
      this.onLinksCreation.emit([...(this.response()?.links ?? []), ...links]);
    });
    this.sandbox.onFilePreview.pipe(takeUntilDestroyed()).subscribe((link) => {
      if (!this.response()) this.openLink(link);
      this.onFilePreview.emit(link);
    });
    this.sandbox.onAssocOption.pipe(takeUntilDestroyed()).subscribe((isOpen) => this.showAssociation(isOpen));
    // A screen that shows a copy or an error is updated when the network is back.
    const loadAgain = () => !this.response() && (this.sandbox.isCopy() || this.sandbox.fault()) && void this.load();
    window.addEventListener('online', loadAgain);
    inject(DestroyRef).onDestroy(() => {
      window.removeEventListener('online', loadAgain);
      this.overlay?.close();
    });
  }

  /** Runs when the page has opened the library by its name. */
  init(): void {
    this.sandbox.pluginMetadata = compDataOf(this.pluginMetadata());
    void this.load();
  }
  protected load(): Promise<void> {
    return this.sandbox.loadContentList('DUMMY');
  }

  protected openLink(link: DashboardLink): void {
    this.dashboardLinks.invokeClientLink(link);
  }

  private showAssociation(isOpen: boolean): void {
    this.overlay?.close();
    this.overlay = null;
    if (!isOpen) return;
    this.overlay = openOverlay(AssociationComponent, {
      title: `Associate: ${this.sandbox.getSelectedContent()?.shDescr}`,
      size: 'page',
      goBack: () => this.sandbox.goBack(),
      mayClose: async () => {
        const mayClose = await page.mayCloseComponent(this.sandbox);
        if (mayClose) this.sandbox.leaveObject();
        return mayClose;
      },
    });
  }
}
