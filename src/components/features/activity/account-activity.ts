/*
 * Shows the users of a tile as a list, one `user-activity-data` element for each top-level user.
 * The tile's data go from `pluginMetadata` through `response` to `readUsers`, and the result is
 * stored in a signal that the template loops over. That copy is made in `ngOnInit`, before the
 * first drawing. An empty list leads to the "No data found" message.
 */
import { ChangeDetectionStrategy, Component, computed, input, output, signal, type OnInit } from '@angular/core';
import type { PluginConfig, UserActivity } from '../../../contract/index.ts';
import { MessageComponent } from '../../core/message.ts';
import { page } from '../../core/page.ts';
import { compDataOf, type PluginComponent } from '../../core/plugin-host.ts';
import { readUsers, type ActivityResponse } from './readers.ts';
import { UserActivityDataComponent } from './user-activity.ts';

/** A list of users with their sign-ins and the objects that they have opened. The data come from the opening tile. */
@Component({
  selector: 'qv-account-activity',
  imports: [MessageComponent, UserActivityDataComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
  styles: `
    .account-activity {
      max-width: var(--measure);
      margin: 0 auto;
    }
  `,
  template: `
    <div class="account-activity">
      @for (user of allUserData(); track $index) {
        <user-activity-data [userIdx]="$index" [userdata]="user" [hostUrl]="HOST_URL" />
      } @empty {
        <qv-message empty="No data found" />
      }
    </div>
  `,
})
export class AccountActivityComponent implements PluginComponent, OnInit {
  readonly pluginMetadata = input.required<PluginConfig>();
  readonly selected = output<unknown>();
  /** The tile whose link has opened this component. */
  protected readonly response = computed(() => (compDataOf(this.pluginMetadata()).data ?? {}) as ActivityResponse);
  /**
   * Holds top-level users only; members of a team stay nested in `TEAM`, and each user's element
   * draws them itself.
   */
  protected readonly allUserData = signal<UserActivity[]>([]);
  protected readonly HOST_URL = page.getQVHostURL();

  /**
   * A required input cannot be read while the class is being constructed, so the reading waits for
   * this hook.
   */
  ngOnInit(): void {
    this.readData();
  }

  private readData(): void {
    this.allUserData.set(readUsers(this.response()));
  }
}
