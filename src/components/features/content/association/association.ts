/*
 * Switches between the screens on which a document is tied to transactions, following the view
 * signal of the injected DocumentAssociation. The list of transactions is only hidden while pages
 * are chosen, so its records and search results survive that visit. The page manager is created
 * anew each time, and reads then which transaction it is for.
 */
import { ChangeDetectionStrategy, Component, inject } from '@angular/core';
import { provideAssociation, provideLibrary } from '../sandbox.ts';
import { ManagerComponent } from './manager.ts';
import { AssocObjectsComponent } from './objects.ts';
import { DocumentAssociation } from './open-association.ts';
import { AssocTransactionsComponent } from './transactions.ts';

/** Associates a document with transactions: first their kind, then the transactions, then the pages for one of them. */
@Component({
  selector: 'qv-association',
  imports: [AssocObjectsComponent, AssocTransactionsComponent, ManagerComponent],
  providers: [provideLibrary, provideAssociation],
  changeDetection: ChangeDetectionStrategy.OnPush,
  styles: `
    :host {
      display: block;
      max-width: var(--measure);
      min-height: 100%;
      margin: 0 auto;
      background: var(--paper);
    }
  `,
  template: `
    @switch (view()) {
      @case ('assocObjects') {
        <qv-assoc-objects />
      }
      @default {
        <qv-assoc-transactions [hidden]="view() === 'ManagerComponent'" />
        @if (view() === 'ManagerComponent') {
          <qv-page-manager />
        }
      }
    }
  `,
})
export class AssociationComponent {
  /**
   * Holds the signal itself rather than its current value, so the template switches whenever the
   * association sets another view.
   */
  protected readonly view = inject(DocumentAssociation).assocView;
}
