/*
 * Leads the user from the list through the form to the brands, and saves the result. One signal
 * picks the page, and the opened presentation passes from page to page in selectedPres, while
 * hasChanges remembers edits of pages already left. Unsaved edits are written to a draft on the
 * device. A finished presentation is first kept by the service and only then sent, so it can wait
 * there while the server is out of reach.
 */
import {
  ChangeDetectionStrategy,
  Component,
  computed,
  DestroyRef,
  effect,
  inject,
  input,
  output,
  signal,
  viewChild,
  type OnInit,
} from '@angular/core';
import { messageOf, plainAlert } from '../../../base/index.ts';
import type { PluginConfig, Presentation } from '../../../contract/index.ts';
import { Attempt } from '../../core/attempt.ts';
import { StoredWork } from '../../core/stored-work.ts';
import { MessageComponent } from '../../core/message.ts';
import { page } from '../../core/page.ts';
import { compDataOf, type PluginComponent } from '../../core/plugin-host.ts';
import { BrandListComponent } from './brand-list.ts';
import { PresManagerService } from './pres-manager-service.ts';
import { PresentationFormComponent } from './presentation-form.ts';
import { PresentationListComponent } from './presentation-list.ts';

/** Composes presentations: their list, the particulars of one, and its brands with their documents. */
@Component({
  selector: 'presentation-manager',
  imports: [BrandListComponent, MessageComponent, PresentationFormComponent, PresentationListComponent],
  providers: [PresManagerService],
  changeDetection: ChangeDetectionStrategy.OnPush,
  styles: `
    :host {
      display: flex;
      flex-direction: column;
      height: 100%;
    }
    .qv-pres-copy {
      margin: 0;
      padding: var(--space-2) var(--space-3) 0;
      color: var(--ink-soft);
      text-align: center;
    }
  `,
  template: `
    @if (service.isCopy()) {
      <p class="qv-pres-copy">You are offline. This is what you last saw.</p>
    }
    @switch (currentPage()) {
      @case ('presList') {
        <qv-message [loading]="!loaded() && loading.isRunning()" [failure]="loading.failure()" (retry)="load()" />
        @if (loaded()) {
          <presentation-list
            [presentations]="shownList()"
            [waiting]="service.waiting()"
            [isSaving]="isSaving()"
            [isMobile]="isMobile"
            (onSelect)="openForm($event)"
            (onAddNew)="openForm($event)"
            (onFinish)="save()"
            (onAbort)="abortMenu()"
          />
        }
      }
      @case ('presForm') {
        <presentation-form
          [presentation]="selectedPres()!"
          [isMobile]="isMobile"
          (onAbort)="leaveForm()"
          (onNext)="openBrands($event)"
        />
      }
      @case ('brandList') {
        <brand-list
          [presentationDetail]="selectedPres()!"
          [isMobile]="isMobile"
          (onAbort)="onBrandListAbort()"
          (onDone)="onDone($event)"
        />
      }
    }
  `,
})
export class PresentationManagerComponent implements PluginComponent, OnInit {
  readonly pluginMetadata = input.required<PluginConfig>();
  readonly selected = output<unknown>();

  protected readonly service = inject(PresManagerService);
  /** True in the native app, which has this function and a player of presentations. */
  protected readonly isMobile = '_getHostURL' in window;
  /**
   * The template builds only the page named here, so leaving a page destroys its component and
   * whatever was entered only there.
   */
  protected readonly currentPage = signal<'presList' | 'presForm' | 'brandList'>('presList');
  protected readonly presList = signal<readonly Presentation[]>([]);
  /**
   * Stays true once set, so later reloads keep the list on the screen instead of the loading
   * message.
   */
  protected readonly loaded = signal(false);
  protected readonly loading = new Attempt();
  protected readonly isSaving = signal(false);
  /**
   * Must be set before currentPage leaves the list, because the form and the brands take it as a
   * required value.
   */
  protected readonly selectedPres = signal<Presentation | null>(null);
  /** True when an earlier page of the wizard has changed the opened presentation. */
  private readonly hasChanges = signal(false);
  /** Reference of the opened presentation's save. */
  private reference = '';
  /** The opened presentation with the user's changes, on the device. It opens again after the app was killed. */
  private readonly draft = new StoredWork<{ reference: string; presentation: Presentation }>('PRESENTATION_DRAFT');

  /**
   * Undefined while another page is shown, and likewise for the brands below.
   */
  private readonly form = viewChild(PresentationFormComponent);
  private readonly brandList = viewChild(BrandListComponent);

  /** The opened presentation with the changes of the current page. Null without changes. */
  private readonly entered = computed((): Presentation | null => {
    // At most one of the two is on the screen. Its own edits come first; otherwise changes taken
    // over from an earlier page still count.
    const [form, brands] = [this.form(), this.brandList()];
    if (brands?.isChanged()) return brands.getPresentation();
    if (form?.isChanged()) return form.entered();
    return this.hasChanges() ? this.selectedPres() : null;
  });

  /** The list of presentations. A waiting one replaces the server's version. */
  protected readonly shownList = computed(() => {
    // The entries' own objects go into the list, since openForm() and the list's cards look them
    // up by identity.
    const waiting = this.service.waiting().map(({ presentation }) => presentation);
    const isWaiting = ({ presId }: Presentation) => waiting.some((one) => one.presId === presId);
    // Waiting ones come first. With 7 waiting and 7 and 8 from the server, the list is the waiting
    // 7 and the server's 8.
    return [...waiting, ...this.presList().filter((one) => !isWaiting(one))];
  });

  constructor() {
    // A return of the network reloads only the list page. On the other pages the load follows when
    // the user gets back to the list. The function has a name because removing the listener needs
    // the same reference.
    const reload = () => this.currentPage() === 'presList' && void this.load();
    window.addEventListener('online', reload);
    inject(DestroyRef).onDestroy(() => {
      window.removeEventListener('online', reload);
      this.draft.end();
    });
    // Runs again whenever entered() gives another presentation. The reference is a plain field
    // that the effect doesn't track, so it has to be set before the signals change. A null leaves
    // the draft alone; showList() removes it.
    effect(() => {
      const presentation = this.entered();
      if (presentation) this.draft.keep({ reference: this.reference, presentation });
    });
  }

  ngOnInit(): void {
    // Set before the first request for the list. A missing value becomes an empty string.
    this.service.enterprise = String(compDataOf(this.pluginMetadata()).ENTERPRISE ?? '').trim();
    // The draft is looked for before the list is asked for, so the form can open at once while the
    // list loads behind it.
    void this.draft.find().then((draft) => {
      if (draft) this.openDraft(draft.presentation, draft.reference);
      return this.load();
    });
  }

  /**
   * Also true on an untouched page when an earlier page has changed something.
   */
  isUnsaved = (): boolean => this.entered() !== null;

  /**
   * False tells the caller that the list is showing and there was no step to take back. True comes
   * at once, even while leaveForm() still waits for its answer.
   */
  goBack(): boolean {
    if (this.currentPage() === 'presList') return false;
    if (this.currentPage() === 'brandList') this.onBrandListAbort();
    else void this.leaveForm();
    return true;
  }

  /** Loads the list, and sends the presentations that wait on the device. */
  protected async load(): Promise<void> {
    // Waits for the list first, so that its answer can't overwrite the rows that save() then puts
    // in.
    await this.loadList();
    if (this.service.waiting().length) await this.save();
  }
  private async loadList(): Promise<void> {
    const ask = () => this.service.getPresentations();
    const isLoaded = await this.loading.load(ask, (list) => this.presList.set(list));
    // Waiting presentations can be opened without the server.
    if (isLoaded || this.service.waiting().length) this.loaded.set(true);
  }

  protected openForm(presentation: Presentation): void {
    const waiting = this.service.waiting().find((entry) => entry.presentation === presentation);
    // A waiting presentation keeps its reference when it is opened again, so its next save belongs
    // to the same entry. Others get a new one.
    this.reference = waiting?.reference ?? this.service.createReference();
    this.hasChanges.set(false);
    this.selectedPres.set(presentation);
    this.currentPage.set('presForm');
  }
  private openDraft(presentation: Presentation, reference: string): void {
    this.reference = reference;
    // A draft exists only because of edits, so it counts as unsaved before the user touches
    // anything.
    this.hasChanges.set(true);
    this.selectedPres.set(presentation);
    this.currentPage.set('presForm');
  }
  /**
   * Clearing the mark lets entered() fall to null once the page is gone, so that the effect
   * doesn't write the dropped draft again.
   */
  private showList(): void {
    this.hasChanges.set(false);
    this.currentPage.set('presList');
    void this.draft.drop();
  }

  protected async leaveForm(): Promise<void> {
    // A refusal leaves the form as it stands, with its draft.
    if (!(await page.mayCloseComponent(this))) return;
    this.showList();
    await this.load();
  }

  protected openBrands(presentation: Presentation): void {
    this.updateSelected(presentation);
    this.currentPage.set('brandList');
  }
  /** Goes back to the form, and keeps the selection of brands. */
  protected onBrandListAbort(): void {
    // The selection must be read before the page changes, because the brand component goes with
    // its page.
    const brands = this.brandList();
    if (brands?.isChanged()) this.updateSelected(brands.getPresentation());
    this.currentPage.set('presForm');
  }
  /** Takes over the opened presentation from a page of the wizard that the user leaves. */
  private updateSelected(presentation: Presentation): void {
    // Pages hand back the same object when nothing was edited, so identity is enough here. The
    // mark is only set, not cleared, as earlier edits still count.
    if (presentation !== this.selectedPres()) this.hasChanges.set(true);
    this.selectedPres.set(presentation);
  }

  protected async onDone(presentation: Presentation): Promise<void> {
    this.updateSelected(presentation);
    try {
      // Kept on the device before anything is sent. If keeping fails, the user stays on the brands
      // with the work intact; the draft is dropped only afterwards.
      await this.service.keep({ reference: this.reference, presentation });
    } catch (error) {
      return plainAlert(messageOf(error));
    }
    this.showList();
    await this.save();
    await this.loadList();
  }

  /** Sends the presentations that wait on the device. */
  protected async save(): Promise<void> {
    // Loading, finishing and the button can all lead here, so a call during a running save returns
    // at once.
    if (this.isSaving()) return;
    this.isSaving.set(true);
    let isListOld = false;
    try {
      await this.service.sendWaiting((saved, words) => {
        if (words) plainAlert(words);
        // Without a saved presentation in the answer there is no row to put in. The list is then
        // fetched once after the whole run, not once for each entry.
        if (!saved) isListOld = true;
        else this.presList.update((list) => [saved, ...list.filter(({ presId }) => presId !== saved.presId)]);
      });
    } catch (error) {
      plainAlert(messageOf(error));
    }
    if (isListOld) await this.loadList();
    // Cleared after the reload, so the button stays disabled until the list is up to date.
    this.isSaving.set(false);
  }

  protected abortMenu(): void {
    this.selected.emit({ id: 'close' });
  }
}
