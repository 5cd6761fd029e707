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
        @if (library.isCopy()) {
          <p class="qv-library-note">You are offline. This is what you last saw.</p>
        }
        <qv-message
          [loading]="!library.contentList$() && library.loading.isRunning()"
          [failure]="library.loading.failure()"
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
  /** Emitted when documents or their associations have changed. */
  readonly onContentAttached = output<void>();
  /** The links for the menu of the tile: its own, and those of the library. */
  readonly onLinksCreation = output<DashboardLink[]>();
  /** A link that previews a document. The dashboard runs it. */
  readonly onFilePreview = output<DashboardLink>();

  protected readonly library = inject(ContentSandbox);
  private readonly dashboardLinks = inject(DashboardLinks);
  protected readonly links = signal<DashboardLink[]>([]);
  private overlay: OpenOverlay | null = null;

  constructor() {
    effect(() => {
      const response = this.response();
      untracked(() => {
        if (response) this.library.setReponse(response.data);
        this.library.setUserRights(response);
      });
    });
    this.library.onContentAttached.pipe(takeUntilDestroyed()).subscribe(() => {
      if (!this.response()) void this.load();
      this.onContentAttached.emit();
    });
    this.library.onLinksCreation.pipe(takeUntilDestroyed()).subscribe((links) => {
      this.links.set(links);
      this.onLinksCreation.emit([...(this.response()?.links ?? []), ...links]);
    });
    this.library.onFilePreview.pipe(takeUntilDestroyed()).subscribe((link) => {
      if (!this.response()) this.openLink(link);
      this.onFilePreview.emit(link);
    });
    this.library.onAssocOption.pipe(takeUntilDestroyed()).subscribe((isOpen) => this.showAssociation(isOpen));
    // A screen that shows a copy or an error is updated when the network is back.
    const loadAgain = () =>
      !this.response() && (this.library.isCopy() || this.library.loading.failure()) && void this.load();
    window.addEventListener('online', loadAgain);
    inject(DestroyRef).onDestroy(() => {
      window.removeEventListener('online', loadAgain);
      this.overlay?.close();
    });
  }

  /** Runs when the page has opened the library by its name. */
  init(): void {
    this.library.pluginMetadata = compDataOf(this.pluginMetadata());
    void this.load();
  }
  protected load(): Promise<void> {
    return this.library.loadContentList();
  }

  protected openLink(link: DashboardLink): void {
    this.dashboardLinks.invokeClientLink(link);
  }

  private showAssociation(isOpen: boolean): void {
    this.overlay?.close();
    this.overlay = null;
    const { association } = this.library;
    if (!isOpen || !association) return;
    this.overlay = openOverlay(AssociationComponent, {
      title: `Associate: ${association.content.shDescr}`,
      size: 'page',
      goBack: () => association.goBack(),
      mayClose: () => page.mayCloseComponent(association),
    });
  }
}
