/*
 * Lists the kinds of transactions and opens the one that is clicked. The component asks for the
 * kinds when it is created, unless the association already holds them, and one Attempt drives the
 * progress, the failure and the retry. A click hands the kind to the association, which creates
 * its list and changes the view. The card only lays out the parts of a row.
 */
import { ChangeDetectionStrategy, Component, inject, type OnInit } from '@angular/core';
import { mdiChevronRight } from '@mdi/js';
import { Attempt } from '../../../core/attempt.ts';
import { IconComponent } from '../../../core/icon.ts';
import { MessageComponent } from '../../../core/message.ts';
import { ContentSandbox } from '../sandbox.ts';
import { DocumentAssociation } from './open-association.ts';

/** A card with places for an icon, a title, a subtitle and further information. */
@Component({
  selector: 'qv-assoc-object-card',
  changeDetection: ChangeDetectionStrategy.OnPush,
  styles: `
    :host {
      display: grid;
      flex: 1;
      grid-template-columns: auto 1fr auto;
      gap: 0 var(--space-3);
      align-items: center;
    }
  `,
  template: `
    <ng-content select="[icon]" />
    <div>
      <ng-content select="[title]" />
      <ng-content select="[subtitle]" />
    </div>
    <ng-content select="[information]" />
  `,
})
export class AssocObjectFeedCard {}

/** Kinds of transactions that the document can be associated with. */
@Component({
  selector: 'qv-assoc-objects',
  imports: [AssocObjectFeedCard, IconComponent, MessageComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
  styleUrl: './association.css',
  template: `
    <qv-message
      [loading]="loading.isRunning()"
      [failure]="loading.failure()"
      [empty]="
        objList().length || loading.isRunning() ? '' : 'There is nothing that this document can be associated with.'
      "
      (retry)="load()"
    />
    @for (object of objList(); track object.ref_ser) {
      <button type="button" class="qv-assoc-row" (click)="document.chooseObject(object)">
        <qv-assoc-object-card>
          <b class="qv-assoc-letter" icon aria-hidden="true">{{ object.title[0] }}</b>
          <span class="qv-assoc-title" title>{{ object.title }}</span>
          <span class="qv-assoc-note" subtitle>{{ object.ref_ser_count }} associated</span>
          <qv-icon information [path]="next" />
        </qv-assoc-object-card>
      </button>
    }
  `,
})
export class AssocObjectsComponent implements OnInit {
  private readonly library = inject(ContentSandbox);
  protected readonly document = inject(DocumentAssociation);
  /**
   * This list belongs to the association and outlasts the component, which is destroyed while a
   * kind is open.
   */
  protected readonly objList = this.document.objList;
  protected readonly loading = new Attempt();
  protected readonly next = mdiChevronRight;

  ngOnInit(): void {
    // Coming back from the transactions creates the component again. A filled list is kept, with
    // the counts that a save has updated; an empty one is requested again.
    if (!this.objList().length) void this.load();
  }

  protected load(): Promise<boolean> {
    return this.loading.run(async () => {
      // The kinds must be in objList when this resolves, because the search below reads them from
      // there.
      await this.library.loadObjects(this.document);
      // "Import Order" has opened the association to make an order from the document.
      const target = this.objList().find(({ takesOrders }) => takesOrders);
      // The flag stays set here; the list of transactions clears it once it has loaded. If no kind
      // takes orders, the flag applies to the kind that the user chooses.
      if (this.document.startsWithNewTransaction && target) this.document.chooseObject(target);
    });
  }
}
