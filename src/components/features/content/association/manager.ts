import { ChangeDetectionStrategy, Component, inject, signal } from '@angular/core';
import { mdiArrowLeft } from '@mdi/js';
import type { PageInfo } from '../../../../contract/index.ts';
import { IconComponent } from '../../../core/icon.ts';
import { MarkupDirective } from '../../../core/markup.ts';
import { ContentSandbox } from '../sandbox.ts';
import { PageGridComponent } from './page-grid.ts';

/** Lets the user select the pages for one transaction. "Done" in the list of transactions saves them. */
@Component({
  selector: 'qv-page-manager',
  imports: [IconComponent, MarkupDirective, PageGridComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
  styleUrl: './association.css',
  template: `
    <div class="qv-assoc-head">
      <button type="button" class="qv-icon-button" aria-label="Back" (click)="library.goBack()">
        <qv-icon [path]="back" />
      </button>
      <div class="qv-assoc-face" [qvMarkup]="library.selectedTemplate"></div>
    </div>
    <qv-page-grid [content]="content" [pageInfo]="pageInfo()" (pageInfoChange)="change($event)" />
  `,
})
export class ManagerComponent {
  protected readonly library = inject(ContentSandbox);
  protected readonly content = this.library.getSelectedContent()!;
  protected readonly back = mdiArrowLeft;
  protected readonly pageInfo = signal<PageInfo>({
    selectedPages: this.library.pageSelectionDetails?.selectedPagesSeq ?? '',
    importantPages: this.library.pageSelectionDetails?.importantPagesSeq ?? '',
  });

  protected change(info: PageInfo): void {
    this.pageInfo.set(info);
    this.library.setPages(info);
  }
}
