/*
 * Shows the session's uploads in groups that can be folded, and lets the user remove those that
 * are not finished. The state comes from listUploads: it is read once at creation and again at
 * each progress event. The computed categories combine it with the ids removed here, and the
 * template draws the result. Removing an upload hides it locally, then announces the abort to the
 * uploading code and to the host of this component.
 */
import { ChangeDetectionStrategy, Component, computed, DestroyRef, inject, input, output, signal } from '@angular/core';
import { mdiCheck, mdiChevronDown, mdiChevronRight, mdiTrashCanOutline } from '@mdi/js';
import { listUploads, uploadNews, type PluginConfig } from '../../../contract/index.ts';
import { IconComponent } from '../../core/icon.ts';
import { MessageComponent } from '../../core/message.ts';
import type { PluginComponent } from '../../core/plugin-host.ts';
import { toggled } from '../../core/toggled.ts';
import { fileIconOf } from '../content/card.ts';
import { titleOf } from './titles.ts';

/** The files that are being uploaded or were uploaded in this session, in groups by the object of their record. */
@Component({
  selector: 'upload-progress-list',
  imports: [IconComponent, MessageComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
  styles: `
    :host {
      display: block;
      max-width: var(--measure);
      margin: 0 auto;
      padding: var(--space-3);
    }
    h2 {
      margin: 0;
    }
    h2 > button {
      display: flex;
      align-items: center;
      gap: var(--space-2);
      width: 100%;
      min-height: 44px;
      border: 0;
      color: var(--ink);
      background: none;
      font-size: var(--text-l);
      text-align: start;
    }
    ul {
      margin: 0;
      padding: 0;
      list-style: none;
    }
    li {
      display: flex;
      align-items: center;
      gap: var(--space-3);
      min-height: 56px;
      margin-bottom: 1px;
      padding: var(--space-2) var(--space-3);
      background: var(--paper);
    }
    .qv-upload {
      flex: 1;
      min-width: 0;
      overflow-wrap: anywhere;
    }
    progress {
      width: 100%;
    }
    .qv-upload-fault {
      color: var(--danger);
    }
    .qv-upload-done {
      color: var(--good);
    }
  `,
  template: `
    @for (group of categories(); track group.catagory) {
      <h2>
        <button type="button" [attr.aria-expanded]="isOpen(group.catagory)" (click)="changeIcon(group.catagory)">
          <qv-icon [path]="isOpen(group.catagory) ? icons.collapse : icons.expand" />{{ titleOf(group.catagory) }}
        </button>
      </h2>
      @if (isOpen(group.catagory)) {
        <ul>
          @for (upload of group.uploadings; track upload.id) {
            <li>
              <qv-icon [path]="fileIconOf({ docName: upload.name })" />
              <div class="qv-upload">
                <div>{{ upload.name }}</div>
                <div class="avatar-sub-text">{{ upload.size }} MB</div>
                @if (upload.error) {
                  <div class="qv-upload-fault" role="alert">{{ upload.error }}</div>
                } @else if (!upload.uploadSuccessful) {
                  <progress max="100" [attr.aria-label]="upload.name" [value]="upload.completed"></progress>
                }
              </div>
              @if (upload.uploadSuccessful) {
                <qv-icon class="qv-upload-done" role="img" aria-label="Uploaded" [path]="icons.done" />
              } @else {
                <button
                  type="button"
                  class="qv-icon-button"
                  [attr.aria-label]="'Remove ' + upload.name"
                  (click)="abortUpload(upload.id)"
                >
                  <qv-icon [path]="icons.remove" />
                </button>
              }
            </li>
          }
        </ul>
      }
    } @empty {
      <qv-message empty="No files have been uploaded since you signed in." />
    }
  `,
})
export class UploadProgressListComponent implements PluginComponent {
  readonly pluginMetadata = input.required<PluginConfig>();
  readonly selected = output<unknown>();

  protected readonly icons = {
    done: mdiCheck,
    remove: mdiTrashCanOutline,
    expand: mdiChevronRight,
    collapse: mdiChevronDown,
  };
  /**
   * Templates reach only members of their component, so the imported function is made one here.
   */
  protected readonly fileIconOf = fileIconOf;
  protected readonly titleOf = titleOf;
  /**
   * Read at creation, so uploads that began before this list was opened are shown without waiting
   * for the next progress event.
   */
  private readonly uploadGroups = signal(listUploads());
  /** Uploads that the user has removed. */
  private readonly removedIds = signal<ReadonlySet<string>>(new Set());
  /**
   * Holds the closed groups and not the open ones, so a group that appears later starts open.
   */
  private readonly closedCategories = signal<ReadonlySet<string>>(new Set());
  /**
   * Leaves out aborted and removed uploads, then groups that are not to be shown or have nothing
   * left. If a group of two loses one, it stays with the other; if that goes too, its title
   * disappears, and without any group the empty message is shown. The groups are copied, so the
   * lists of the uploading code are not changed.
   */
  protected readonly categories = computed(() =>
    this.uploadGroups()
      .map((group) => ({
        ...group,
        uploadings: group.uploadings.filter(
          ({ id, uploadingAborted }) => !uploadingAborted && !this.removedIds().has(id),
        ),
      }))
      .filter(({ show, uploadings }) => show && uploadings.length),
  );

  constructor() {
    // Subscribing returns the function that ends the subscription, and it is handed straight to
    // onDestroy. Without it, a destroyed list would still be updated at each progress event.
    inject(DestroyRef).onDestroy(uploadNews.on('progress', () => this.uploadGroups.set(listUploads())));
  }

  protected readonly isOpen = (catagory: string): boolean => !this.closedCategories().has(catagory);

  /**
   * Folding is kept by the group's name, so it survives the new groups that each progress event
   * brings.
   */
  protected changeIcon(catagory: string): void {
    this.closedCategories.update((closed) => toggled(closed, catagory));
  }

  /** Hides an upload, and ends it if it is still on its way. */
  protected abortUpload(id: string): void {
    // A new set is needed because a signal compares by identity: adding to the old one would not
    // redraw the list. The id is remembered here, so the row stays hidden even if later progress
    // still lists the upload.
    this.removedIds.update((removed) => new Set(removed).add(id));
    // The upload is ended by whoever listens to this event; nothing here waits for that. The
    // button is also offered for a failed upload, where it just clears the row.
    uploadNews.emit('abort', { id });
    this.selected.emit({ id: 'abort', value: id });
  }
}
