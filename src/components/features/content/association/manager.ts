/*
 * Connects the page grid to the transaction that was clicked in the list. The grid's changes go
 * straight into the open association, so going back needs no confirmation and loses nothing.
 */
import { ChangeDetectionStrategy, Component, inject, signal } from '@angular/core';
import { mdiArrowLeft } from '@mdi/js';
import type { PageInfo } from '../../../../contract/index.ts';
import { IconComponent } from '../../../core/icon.ts';
import { MarkupDirective } from '../../../core/markup.ts';
import { DocumentAssociation } from './open-association.ts';
import { PageGridComponent } from './page-grid.ts';

/** Lets the user select the pages for one transaction. "Done" in the list of transactions saves them. */
@Component({
  selector: 'qv-page-manager',
  imports: [IconComponent, MarkupDirective, PageGridComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
  styleUrl: './association.css',
  template: `
    <div class="qv-assoc-head">
      <button type="button" class="qv-icon-button" aria-label="Back" (click)="document.goBack()">
        <qv-icon [path]="back" />
      </button>
      <div class="qv-assoc-face" [qvMarkup]="association.selectedTemplate"></div>
    </div>
    <qv-page-grid [content]="content" [pageInfo]="pageInfo()" (pageInfoChange)="change($event)" />
  `,
})
export class ManagerComponent {
  protected readonly document = inject(DocumentAssociation);
  /**
   * The list of transactions leads to this screen, so an association is open by the time it is
   * created.
   */
  protected readonly association = this.document.opened()!;
  protected readonly content = this.association.content;
  protected readonly back = mdiArrowLeft;
  /**
   * Read once from what the list stored before it changed the view. Missing details count as no
   * pages.
   */
  protected readonly pageInfo = signal<PageInfo>({
    selectedPages: this.association.pageSelectionDetails?.selectedPagesSeq ?? '',
    importantPages: this.association.pageSelectionDetails?.importantPagesSeq ?? '',
  });

  protected change(info: PageInfo): void {
    this.pageInfo.set(info);
    // Writes to the record whose id is selectedId, and marks it "U" unless it is already new.
    this.association.setPages(info);
  }
}
