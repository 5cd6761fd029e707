/*
 * Lists a user's sessions as expandable rows, titled with the times of sign-in and sign-out. Which
 * row is open is held as one position, so opening a row closes the one before it. The objects of a
 * session are filtered and drawn only while its row is open. Texts and times go through the shared
 * readers, which put "NA" in place of missing values.
 */
import { ChangeDetectionStrategy, Component, input, signal } from '@angular/core';
import { mdiClockOutline, mdiFileDocumentOutline } from '@mdi/js';
import type { ActivityItem, SessionActivity } from '../../../contract/index.ts';
import { IconComponent } from '../../core/icon.ts';
import { PictureComponent } from '../../core/picture.ts';
import { ExpansionRowComponent } from '../../kit/expansion-row.ts';
import { checkData, checkTime } from './readers.ts';

/** The sessions of a user. A press on a session shows the objects that he opened in it. */
@Component({
  selector: 'session-activity-data',
  imports: [ExpansionRowComponent, IconComponent, PictureComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
  styles: `
    ul {
      margin: 0;
      padding: 0 var(--space-3) var(--space-2);
      list-style: none;
    }
    li {
      display: flex;
      gap: var(--space-3);
      align-items: center;
      min-height: 44px;
    }
    .qv-activity-text {
      flex: 1;
      min-width: 0;
      overflow-wrap: anywhere;
    }
    qv-picture {
      flex: none;
      width: 28px;
      height: 28px;
      color: var(--ink-soft);
    }
  `,
  template: `
    @for (session of allSessionData(); track $index) {
      <qv-expansion-row
        [name]="checkTime(session.LOGIN_TIME) + ' – ' + (session.LOGOUT_TIME ? checkTime(session.LOGOUT_TIME) : 'now')"
        [note]="dayOf(session)"
        [icon]="icons.clock"
        [isOpen]="openIndex() === $index"
        (toggled)="openIndex.set(openIndex() === $index ? null : $index)"
      >
        @if (openIndex() === $index) {
          <ul>
            @for (item of itemsOf(session); track $index) {
              <li>
                <qv-picture [src]="imageUrl('object', item.OBJ_NAME)"><qv-icon [path]="icons.object" /></qv-picture>
                <span class="qv-activity-text">{{ checkData(item.DESCR) }}</span>
                <span class="avatar-sub-text">{{ checkTime(item.ACCESS_TIME) }}</span>
              </li>
            } @empty {
              <li class="avatar-sub-text">No objects were opened</li>
            }
          </ul>
        }
      </qv-expansion-row>
    }
  `,
})
export class SessionActivityDataComponent {
  /**
   * Undefined is allowed because a user may come without `SESSIONS`; the loop then draws no rows.
   */
  readonly allSessionData = input<SessionActivity[] | undefined>([]);
  readonly hostUrl = input('');
  /** Position of the session that shows its objects. */
  protected readonly openIndex = signal<number | null>(null);
  /** `object` is shown when the object's own picture cannot be loaded. */
  protected readonly icons = { clock: mdiClockOutline, object: mdiFileDocumentOutline };
  /**
   * A template can reach only members of its class, so the imported functions are repeated as
   * fields.
   */
  protected readonly checkData = checkData;
  protected readonly checkTime = checkTime;

  /**
   * Takes what stands before the first space: "04/01/2027 08:05:00" gives "04/01/2027". A text
   * without a space is returned whole.
   */
  protected readonly dayOf = ({ LOGIN_TIME }: SessionActivity): string => LOGIN_TIME.split(' ')[0] ?? '';
  /**
   * Uses the same test as the count in the graph, so the rows shown here and the length of a bar
   * agree. A session whose entries all lack a text shows "No objects were opened".
   */
  protected readonly itemsOf = ({ ACTIVITIES = [] }: SessionActivity): ActivityItem[] =>
    ACTIVITIES.filter(({ DESCR }) => checkData(DESCR) !== 'NA');

  /** Returns the address of an object's picture, which is that of its menu entry. There is no other kind of picture. */
  protected imageUrl(_kind: 'object', name: string): string {
    // The name is encoded because it forms one segment of the path: "A/B" becomes "A%2FB" instead
    // of adding a folder level.
    return `${this.hostUrl()}/tarvex/images/menuImages/mob/${encodeURIComponent(name)}.png`;
  }
}
