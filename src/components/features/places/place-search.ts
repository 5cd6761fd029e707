import { ChangeDetectionStrategy, Component, input, output, signal } from '@angular/core';
import { mdiMagnify } from '@mdi/js';
import { messageOf, writeLog } from '../../../base/index.ts';
import type { Place } from '../../../contract/index.ts';
import { mapService } from '../../../media/index.ts';
import { IconComponent } from '../../core/icon.ts';
import { MessageComponent } from '../../core/message.ts';

/** Finds a place by its name or address. A single result counts as chosen. */
@Component({
  selector: 'qv-place-search',
  imports: [IconComponent, MessageComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
  styles: `
    .qv-place-search {
      display: flex;
    }
    ul {
      margin: 0;
      padding: 0;
      list-style: none;
    }
    li > button {
      width: 100%;
      min-height: 44px;
      padding: var(--space-2) var(--space-3);
      border: 0;
      border-bottom: 1px solid var(--line);
      color: var(--ink);
      background: var(--paper);
      text-align: start;
    }
  `,
  template: `
    <div class="qv-place-search" role="search">
      <input
        #box
        type="search"
        class="qv-field"
        [placeholder]="label()"
        [attr.aria-label]="label()"
        (keydown.enter)="$event.preventDefault(); find(box.value)"
      />
      <button type="button" class="qv-icon-button" aria-label="Find the place" (click)="find(box.value)">
        <qv-icon [path]="icon" />
      </button>
    </div>
    <qv-message [loading]="isSearching()" [failure]="failure()" />
    <ul>
      @for (place of found(); track $index) {
        <li>
          <button type="button" (click)="choose(place)">{{ place.address }}</button>
        </li>
      }
    </ul>
  `,
})
export class PlaceSearchComponent {
  readonly label = input('Find a place');
  readonly chosen = output<Place>();
  protected readonly found = signal<Place[]>([]);
  protected readonly isSearching = signal(false);
  protected readonly failure = signal('');
  protected readonly icon = mdiMagnify;
  private latest = '';

  protected async find(typed: string): Promise<void> {
    const text = (this.latest = typed.trim());
    this.found.set([]);
    this.failure.set('');
    this.isSearching.set(Boolean(text));
    if (!text) return;
    try {
      const found = await mapService.findPlaces(text);
      if (text !== this.latest) return;
      if (found.length === 1) this.choose(found[0]!);
      else this.found.set(found);
      if (!found.length) this.failure.set(`No place was found for "${text}".`);
    } catch (error) {
      writeLog(`No places: ${messageOf(error)}`);
      if (text !== this.latest) return;
      this.failure.set('The search for places does not answer now. Please try again.');
    }
    this.isSearching.set(false);
  }

  protected choose(place: Place): void {
    this.found.set([]);
    this.chosen.emit(place);
  }
}
