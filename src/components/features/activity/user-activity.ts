/*
 * Draws one user as a row with picture, name, times and battery levels, and then his team by using
 * the same element again for each member. Each element keeps its own open state and its own
 * picture address, so users do not affect one another. An effect turns the inputs into the
 * picture's configuration, and a failed loading switches to the replacement picture. The sessions
 * are created only while the row is open, whereas the team is drawn regardless of that.
 */
import { ChangeDetectionStrategy, Component, effect, inject, input, signal } from '@angular/core';
import { mdiAccountOutline, mdiChevronRight } from '@mdi/js';
import type { UserActivity } from '../../../contract/index.ts';
import { IconComponent } from '../../core/icon.ts';
import { PictureComponent } from '../../core/picture.ts';
import { getSVGImage } from '../../dashboards/engine/pictures.ts';
import { QVBatteryComponent } from './battery.ts';
import { CustomImageAddress } from './image-address.ts';
import { checkTime } from './readers.ts';
import { SessionActivityDataComponent } from './session-activity.ts';

/** A user with his latest sign-in and sign-out. A press on the arrow shows his sessions. His team stands below him. */
@Component({
  selector: 'user-activity-data',
  imports: [IconComponent, PictureComponent, QVBatteryComponent, SessionActivityDataComponent],
  providers: [CustomImageAddress],
  changeDetection: ChangeDetectionStrategy.OnPush,
  styles: `
    :host {
      display: block;
    }
    .qv-user-row {
      display: flex;
      gap: var(--space-3);
      align-items: center;
      min-height: 60px;
      padding: var(--space-2) 0 var(--space-2) var(--space-3);
      border-bottom: 1px solid var(--line);
      background: var(--paper);
    }
    qv-picture {
      flex: none;
      overflow: hidden;
      width: 40px;
      height: 40px;
      border-radius: 50%;
      color: var(--mat-sys-primary);
      background: var(--mat-sys-primary-container);
    }
    .qv-user-text {
      display: flex;
      flex: 1;
      flex-wrap: wrap;
      gap: 4px var(--space-3);
      align-items: center;
      justify-content: space-between;
      min-width: 0;
    }
    .qv-user-name {
      display: grid;
      flex: 1 1 9em;
      min-width: 0;
      overflow-wrap: anywhere;
    }
    .qv-user-times {
      display: grid;
      grid-template-columns: auto auto auto;
      gap: 2px var(--space-2);
      align-items: center;
      font-size: var(--text-s);
    }
    .transform-team-img {
      rotate: 90deg;
    }
    .transform-team-img,
    .transform-orgteam-img {
      transition: rotate var(--motion);
    }
    session-activity-data {
      display: block;
      padding: var(--space-2) var(--space-2) 1px;
    }
    .qv-user-team {
      padding-left: var(--space-3);
    }
  `,
  template: `
    @let user = userdata();
    <div class="qv-user-row">
      <qv-picture [src]="picture.imagePath()" (failed)="picture.onError()"
        ><qv-icon [path]="icons.person"
      /></qv-picture>
      <span class="qv-user-text">
        <span class="qv-user-name">
          <b>{{ user.USER_NAME }}</b>
          <span class="avatar-sub-text">{{ user.DESIGNATION }}</span>
        </span>
        <span class="qv-user-times">
          @if (hasLevel(user.LOGIN_BATTERY_STATUS)) {
            <span>Signed in</span>
            <span>{{ checkTime(user.SESSIONS?.[0]?.LOGIN_TIME) }}</span>
            <qv-battery batterySize="small" [dataPercent]="user.LOGIN_BATTERY_STATUS!" />
          }
          @if (hasLevel(user.LOGOUT_BATTERY_STATUS)) {
            <span>Signed out</span>
            <span>{{ checkTime(user.SESSIONS?.[0]?.LOGOUT_TIME) }}</span>
            <qv-battery batterySize="small" [dataPercent]="user.LOGOUT_BATTERY_STATUS!" />
          }
        </span>
      </span>
      <button
        type="button"
        class="qv-icon-button"
        [attr.aria-label]="'Sessions of ' + user.USER_NAME"
        [attr.aria-expanded]="isOpen()"
        (click)="toggleSession(userIdx()); $event.stopPropagation()"
      >
        <qv-icon [class]="isOpen() ? 'transform-team-img' : 'transform-orgteam-img'" [path]="icons.arrow" />
      </button>
    </div>
    @if (isOpen()) {
      <session-activity-data [allSessionData]="user.SESSIONS" [hostUrl]="hostUrl()" />
    }
    @if (user.TEAM?.length) {
      <div class="qv-user-team">
        @for (member of user.TEAM; track $index) {
          <user-activity-data [userIdx]="$index" [userdata]="member" [hostUrl]="hostUrl()" />
        }
      </div>
    }
  `,
})
export class UserActivityDataComponent {
  /** Position of the user in his list. */
  readonly userIdx = input.required<number>();
  /**
   * The times in the row come from the first entry of `SESSIONS`, so the order of that list
   * decides which sign-in is shown.
   */
  readonly userdata = input.required<UserActivity>();
  /**
   * Handed down unchanged to the sessions and to each team member.
   */
  readonly hostUrl = input('');
  /** `userIdx` while the sessions of this user are shown, otherwise null. */
  protected readonly isSession = signal<number | null>(null);
  /**
   * A plain function is enough: the template reads both signals through it and is redrawn when
   * either changes. Null equals no position, so the sessions start closed.
   */
  protected readonly isOpen = () => this.isSession() === this.userIdx();
  /**
   * The component provides this class itself, so each user gets a separate instance. With a shared
   * one, the last user's configuration would set the picture of all.
   */
  protected readonly picture = inject(CustomImageAddress);
  protected readonly icons = { person: mdiAccountOutline, arrow: mdiChevronRight };
  protected readonly checkTime = checkTime;
  /**
   * A level of 0 counts as known, and only null, undefined and blank text do not. The template
   * relies on this check before it passes the status to the battery.
   */
  protected readonly hasLevel = (level: unknown): boolean => String(level ?? '').trim() !== '';

  /**
   * `effect` needs an injection context, which the constructor offers.
   */
  constructor() {
    // The effect runs after construction, when the required inputs have their values, and again
    // when `hostUrl` or `userdata` changes. If the new configuration leads to another address,
    // `imagePath` returns to it from a replacement picture. If the address stays the same, the
    // replacement stays too.
    effect(() =>
      this.picture.config.set({
        hostUrl: this.hostUrl(),
        fldValue: this.userdata().USER_ID,
        altFldValue: '',
        objName: 'users',
        object: 'users',
        docAttachType: '',
        errorImage: getSVGImage('avatar.svg'),
      }),
    );
  }

  /**
   * With position 0, the first press changes null to 0 and opens the sessions; the second changes
   * 0 back to null.
   */
  protected toggleSession(userIdx: number): void {
    this.isSession.update((open) => (open === userIdx ? null : userIdx));
  }
}
