import { Overlay, type OverlayRef } from '@angular/cdk/overlay';
import { TemplatePortal } from '@angular/cdk/portal';
import {
  ChangeDetectionStrategy,
  Component,
  DestroyRef,
  inject,
  input,
  output,
  signal,
  viewChild,
  ViewContainerRef,
  type OnInit,
  type TemplateRef,
  type Type,
} from '@angular/core';
import { mdiDotsVertical, mdiMagnify } from '@mdi/js';
import { messageOf, plainAlert } from '../../../base/index.ts';
import {
  followUpEvents,
  type EmailFormat,
  type FollowUpAction,
  type PluginConfig,
  type SmsFormat,
} from '../../../contract/index.ts';
import { Attempt } from '../../core/attempt.ts';
import { IconComponent } from '../../core/icon.ts';
import { FormWork } from '../../core/stored-work.ts';
import { MessageComponent } from '../../core/message.ts';
import { openOverlay, type OpenOverlay } from '../../core/open-overlay.ts';
import { page } from '../../core/page.ts';
import { PictureComponent } from '../../core/picture.ts';
import type { PluginComponent } from '../../core/plugin-host.ts';
import { AddActionsComponent, EmailFormatComponent, noSave, SmsFormatComponent } from './forms.ts';
import { FollowUpRequestService } from './request-service.ts';

type ViewMode = 'Add' | 'Email' | 'SMS';
const forms: Record<ViewMode, Type<unknown>> = {
  Add: AddActionsComponent,
  Email: EmailFormatComponent,
  SMS: SmsFormatComponent,
};

/** Number of the next line. Lines are counted from 1. The number of a single line counts as 0 if it is negative. */
export function nextLine(rows: readonly FollowUpAction[]): number {
  const lines = rows.map(({ LINE_NO }) => Number(LINE_NO)).filter(Number.isFinite);
  if (!lines.length) return 1;
  return (lines.length === 1 ? Math.max(0, lines[0]!) : Math.max(...lines)) + 1;
}

/** The actions that follow when records of an object change, each with the messages that it sends. */
@Component({
  selector: 'follow-up-actions',
  imports: [IconComponent, MessageComponent, PictureComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
  styleUrl: './follow-up.css',
  templateUrl: './follow-up.html',
})
export class FollowUpActionsComponent implements OnInit, PluginComponent {
  readonly pluginMetadata = input.required<PluginConfig>();
  readonly selected = output<unknown>();

  protected readonly icons = { more: mdiDotsVertical, search: mdiMagnify };
  protected readonly events = followUpEvents;
  protected readonly titleOf = (objName: string) => page.titleOfObject(objName);
  /** Picture of both entries in a row's menu. */
  protected readonly picture = signal('/tarvex/resource/objaction/email.svg');
  private readonly service = inject(FollowUpRequestService);
  private readonly overlays = inject(Overlay);
  private readonly viewContainer = inject(ViewContainerRef);
  private readonly menu = viewChild.required<TemplateRef<unknown>>('menu');

  protected readonly inputObjName = signal('');
  protected readonly objNameDrpDownList = signal<readonly string[]>([]);
  /** The actions that the last search has found, and their object. */
  protected readonly respData = signal<readonly FollowUpAction[]>([]);
  protected readonly shownObject = signal('');
  protected readonly listing = new Attempt();
  protected readonly searching = new Attempt();

  private actionTitle = '';
  private viewMode: ViewMode = 'Add';
  /** The action whose message is entered in the open form; null for a new action. */
  private detOfView: FollowUpAction | null = null;
  /** Index of the action whose menu was opened last. */
  protected readonly indexOfRow = signal(-1);
  private overlay: OpenOverlay | undefined;
  private menuOverlay: OverlayRef | undefined;
  private readonly saveState = signal(noSave);
  /** The values of the open form, with the reference of their save. */
  private work!: FormWork;

  constructor() {
    inject(DestroyRef).onDestroy(() => this.closeMenu());
  }

  ngOnInit(): void {
    void this.getObjNameList();
  }

  /** Goes from an object's actions back to the choice of an object. */
  goBack(): boolean {
    const isShown = this.shownObject() !== '';
    this.previous();
    return isShown;
  }
  protected previous(): void {
    this.shownObject.set('');
    this.respData.set([]);
    this.searching.dropLoad();
  }

  protected async getObjNameList(): Promise<void> {
    const ask = () => this.service.findObjects(this.inputObjName());
    await this.listing.load(ask, (names) => this.objNameDrpDownList.set(names));
  }

  protected async srchActions(): Promise<void> {
    const objName = this.inputObjName();
    const ask = () => this.service.search(objName);
    await this.searching.load(ask, (actions) => {
      this.respData.set(actions);
      this.shownObject.set(objName);
    });
  }

  protected add(): void {
    this.detOfView = null;
    this.actionTitle = 'Add - Follow Up Action';
    this.viewMode = 'Add';
    this.createOverlay();
  }

  /** Opens the form of an e-mail or a text message for the action whose menu is open. */
  protected moreOptions(title: string, mode: ViewMode): void {
    this.detOfView = this.respData()[this.indexOfRow()] ?? null;
    this.closeMenu();
    this.actionTitle = title;
    this.viewMode = mode;
    this.createOverlay();
  }

  private createOverlay(): void {
    if (this.overlay) return;
    const isAdding = this.viewMode === 'Add';
    this.work = new FormWork(`follow-up/${this.viewMode}/${this.shownObject()}/${this.detOfView?.LINE_NO ?? ''}`);
    this.saveState.set({ ...noSave, work: this.work });
    const overlay = openOverlay(forms[this.viewMode], {
      title: this.actionTitle,
      width: '400px',
      height: '500px',
      inputs: {
        state: this.saveState,
        ...(isAdding
          ? {
              objNameOnSrch: this.shownObject(),
              viewModeStr: this.viewMode,
              detailsOnView: this.detOfView,
              maxValue: nextLine(this.respData()),
            }
          : { detailsOfFeed: this.detOfView }),
      },
      outputs: { cancel: () => this.onCancelBtn(), done: this.saveHandlers[this.viewMode] },
      isForm: true,
    });
    if (isAdding) overlay.element.querySelector('.qv-overlay-title')!.id = 'followUpActionTitle';
    this.overlay = overlay;
    void overlay.closed.then(() => (this.overlay = undefined));
  }

  private readonly saveHandlers: Record<ViewMode, (details: never) => void> = {
    Add: (details: FollowUpAction) => void this.insertAction(details),
    Email: (details: EmailFormat) => void this.insertEmailDetails(details),
    SMS: (details: SmsFormat) => void this.insertSmsDetails(details),
  };

  private insertAction(details: FollowUpAction): Promise<void> {
    return this.save(() => this.service.addActions(details, this.work.reference));
  }
  private insertEmailDetails(details: EmailFormat): Promise<void> {
    return this.save(() => this.service.addEmailFormat(details, this.work.reference));
  }
  private insertSmsDetails(details: SmsFormat): Promise<void> {
    return this.save(() => this.service.addSmsFormat(details, this.work.reference));
  }

  /** Sends what was entered in the form, and closes it when the server has accepted that. */
  private async save(send: () => Promise<string>): Promise<void> {
    if (this.saveState().isSaving) return;
    const { overlay } = this;
    this.saveState.update((state) => ({ ...state, isSaving: true, failure: '' }));
    try {
      const message = await send();
      overlay?.close();
      if (message) plainAlert(message);
      // The list is loaded again, so that it shows the server's rows.
      await this.srchActions();
    } catch (error) {
      if (this.overlay === overlay)
        this.saveState.update((state) => ({ ...state, isSaving: false, failure: messageOf(error), wasRefused: true }));
    }
  }

  protected onCancelBtn(): void {
    void this.overlay?.leave();
  }

  /** Opens the menu of a row beside its button. */
  protected overLayForMoreOption(index: number): void {
    const button = document.getElementById(`moreOptnBtn${index}`);
    if (!button || this.menuOverlay) return;
    this.indexOfRow.set(index);
    const { width, top } = button.getBoundingClientRect();
    // The menu of a row far down opens a little higher than its button, and none reaches below the window.
    const preferredTop = index > 8 ? top - 35 : top;
    const menuHeight = 104;
    this.menuOverlay = this.overlays.create({
      hasBackdrop: true,
      backdropClass: 'moreOptionsBackDrop',
      width: width + 129,
      positionStrategy: this.overlays
        .position()
        .global()
        .top(`${Math.max(0, Math.min(preferredTop, innerHeight - menuHeight))}px`)
        .right('64px'),
    });
    this.menuOverlay.attach(new TemplatePortal(this.menu(), this.viewContainer));
    this.menuOverlay.backdropClick().subscribe(() => this.closeMenu());
    this.menuOverlay.keydownEvents().subscribe((event) => event.key === 'Escape' && this.closeMenu());
    this.menuOverlay.overlayElement.querySelector('button')?.focus();
  }
  private closeMenu(): void {
    this.menuOverlay?.dispose();
    this.menuOverlay = undefined;
    document.getElementById(`moreOptnBtn${this.indexOfRow()}`)?.focus();
  }
}
