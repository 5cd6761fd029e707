/*
 * Turns typed text into one place. Enter and the button both hand the text to the map service,
 * whose answer is either chosen at once or shown as a list of buttons. Two outputs keep the parent
 * informed: one carries text that still waits for a choice, the other the chosen place. Each new
 * text or search first empties the list, so results of an earlier text cannot be picked.
 */
import { ChangeDetectionStrategy, Component, input, output, signal } from '@angular/core';
import { mdiMagnify } from '@mdi/js';
import { messageOf, writeLog } from '../../../base/index.ts';
import type { Place } from '../../../contract/index.ts';
import { mapService } from '../../../media/index.ts';
import { Attempt } from '../../core/attempt.ts';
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
        (input)="type(box.value)"
        (keydown.enter)="$event.preventDefault(); find(box.value)"
      />
      <button type="button" class="qv-icon-button" aria-label="Find the place" (click)="find(box.value)">
        <qv-icon [path]="icon" />
      </button>
    </div>
    <qv-message [loading]="searching.isRunning()" [failure]="searching.failure()" />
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
  /** The typed text until a place is chosen for it; then it is empty. A form with such a text cannot be saved. */
  readonly typed = output<string>();
  protected readonly found = signal<Place[]>([]);
  protected readonly searching = new Attempt();
  protected readonly icon = mdiMagnify;

  /** The user wants another place now than the one that was searched. */
  protected type(text: string): void {
    this.found.set([]);
    this.searching.dropLoad();
    this.typed.emit(text.trim());
  }

  protected async find(typed: string): Promise<void> {
    const text = typed.trim();
    this.found.set([]);
    // Blank text, such as two spaces, only clears the list and asks nothing.
    if (!text) return this.searching.dropLoad();
    const ask = async () => {
      // The cause goes to the log only; the user gets a sentence without technical details.
      const found = await mapService.findPlaces(text).catch((error: unknown) => {
        writeLog(`No places: ${messageOf(error)}`);
        throw new Error('The search for places does not answer now. Please try again.');
      });
      // This stands behind the catch above, so an empty result keeps its own message and is not
      // logged as a failed service.
      if (!found.length) throw new Error(`No place was found for "${text}".`);
      return found;
    };
    // One result goes straight to `choose`, two or more fill the list. None cannot get here,
    // because `ask` has thrown by then.
    await this.searching.load(ask, (found) => (found.length === 1 ? this.choose(found[0]!) : this.found.set(found)));
  }

  protected choose(place: Place): void {
    this.found.set([]);
    // The empty text goes out before the place, so a parent that handles the place no longer holds
    // text that would block its save.
    this.typed.emit('');
    this.chosen.emit(place);
  }
}
