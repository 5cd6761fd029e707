/*
 * Lists the invitations that a user has sent and opens one of them, or a blank form for a new one,
 * beside the list. One service call fills both the rows and the licences that the detail offers.
 * The open invitation is kept by its code alone and looked up in the rows again, so a reload after
 * a change also renews what the detail shows. Opening, switching and leaving pass through the same
 * question about unsaved input.
 */
import {
  ChangeDetectionStrategy,
  Component,
  computed,
  ElementRef,
  inject,
  input,
  output,
  signal,
  viewChild,
  type OnInit,
} from '@angular/core';
import { messageOf } from '../../../base/index.ts';
import {
  userTypeOpt,
  type Invitation,
  type InvitationStatus,
  type PluginConfig,
  type UserLicence,
} from '../../../contract/index.ts';
import { MessageComponent } from '../../core/message.ts';
import { page } from '../../core/page.ts';
import { PictureComponent } from '../../core/picture.ts';
import type { PluginComponent } from '../../core/plugin-host.ts';
import { UserInvitationService } from './invitation-service.ts';
import { UserInviteDetailComponent } from './invite-detail.ts';

/**
 * The record type demands a text for each status, so a status added to the contract does not
 * compile until it has one here.
 */
const statusTexts: Record<InvitationStatus, string> = { P: 'Waiting', R: 'Accepted', C: 'Withdrawn' };

/**
 * The user's invitations, and the one that is open. It stands beside the list, or in its place where there is no room
 * for both.
 */
@Component({
  selector: 'user-invite-list',
  imports: [MessageComponent, PictureComponent, UserInviteDetailComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
  styleUrl: './invitations.css',
  template: `
    <div class="user-invitation-container" [class.qv-invite-open]="isOpen()">
      <section #list>
        <div class="qv-invite-head">
          <qv-picture [src]="picture()" (failed)="picture.set('images/errMenu.png')" />
          <h2>User Invitation</h2>
          <button type="button" class="qv-main-button" [disabled]="!hasLoaded()" (click)="open(null)">Invite</button>
        </div>
        <qv-message
          [loading]="isLoading()"
          [failure]="errorMessage()"
          [empty]="invitations().length ? '' : 'You have invited nobody yet.'"
          (retry)="load()"
        />
        <ul>
          @for (invitation of invitations(); track invitation.code) {
            <li>
              <button
                type="button"
                class="qv-invite-row"
                [attr.aria-current]="isOpen() && invitation.code === openCode()"
                (click)="open(invitation)"
              >
                <span>
                  <b>{{ invitation.firstName }} {{ invitation.lastName }}</b>
                  <span class="avatar-sub-text">{{ typeOf(invitation) }}, sent {{ invitation.sentOn }}</span>
                </span>
                <span class="qv-invite-status" [attr.data-status]="invitation.status">
                  {{ statusTexts[invitation.status] }}
                </span>
              </button>
            </li>
          }
        </ul>
      </section>
      @if (isOpen()) {
        <!-- Each invitation gets a new form. -->
        @for (code of [openCode()]; track code) {
          <user-invite-detail
            [inviteUser]="selectedUser()"
            [UserLicence]="userLicList()"
            (updated)="load()"
            (close)="leaveDetail()"
          />
        }
      }
    </div>
  `,
})
export class UserInvitationComponent implements OnInit, PluginComponent {
  readonly pluginMetadata = input.required<PluginConfig>();
  readonly selected = output<unknown>();

  protected readonly invitations = signal<Invitation[]>([]);
  protected readonly userLicList = signal<UserLicence[]>([]);
  protected readonly hasLoaded = signal(false);
  protected readonly isLoading = signal(false);
  protected readonly errorMessage = signal('');
  protected readonly isOpen = signal(false);
  /** The empty text for a new invitation. */
  protected readonly openCode = signal('');
  /**
   * Null when no row has the open code; the detail then shows the form of a new invitation.
   */
  protected readonly selectedUser = computed(
    () => this.invitations().find(({ code }) => code === this.openCode()) ?? null,
  );
  protected readonly picture = signal('/tarvex/images/menuImages/web/Nebulor/userInviation.png');
  protected readonly statusTexts = statusTexts;
  private readonly detail = viewChild(UserInviteDetailComponent);
  private readonly list = viewChild.required<ElementRef<HTMLElement>>('list');
  private readonly service = inject(UserInvitationService);

  ngOnInit(): void {
    void this.load();
  }
  /**
   * An arrow function, because leaveDetail() hands it on without its object. With no detail open
   * the answer is false.
   */
  isUnsaved = (): boolean => Boolean(this.detail()?.isUnsaved());
  /** Goes from an invitation back to the list, where the list is hidden. */
  goBack(): boolean {
    // The template keeps the list in the page at all times, so its element can be asked whether it
    // is displayed. While it is in view, nothing closes here and the answer is false.
    if (!this.isOpen() || this.list().nativeElement.checkVisibility()) return false;
    // Not awaited: true is returned before the question about unsaved input is answered, so the
    // detail may still stay open.
    void this.leaveDetail();
    return true;
  }

  protected typeOf = ({ userType }: Invitation): string =>
    userTypeOpt.find(({ value }) => value === userType)?.text ?? userType;

  protected async load(): Promise<void> {
    this.isLoading.set(true);
    this.errorMessage.set('');
    try {
      const { invitations, licences } = await this.service.getInvitations();
      // A failed call skips these steps, so the rows of an earlier load stay in the list.
      this.invitations.set(invitations);
      this.userLicList.set(licences);
      // Stays true from the first success on, so a failed reload does not disable the Invite
      // button.
      this.hasLoaded.set(true);
    } catch (error) {
      this.errorMessage.set(messageOf(error));
    }
    this.isLoading.set(false);
  }

  protected async open(invitation: Invitation | null): Promise<void> {
    // If the user keeps his input, openCode is untouched and the old detail remains. Otherwise
    // going from A to B changes the tracked code, and B gets a detail of its own.
    if (!(await this.leaveDetail())) return;
    this.openCode.set(invitation?.code ?? '');
    this.isOpen.set(true);
  }
  /** Asks before a new invitation is given up. */
  protected async leaveDetail(): Promise<boolean> {
    // After a save the detail drops its changed mark before it emits close, so isUnsaved() is
    // already false here.
    if (!(await page.mayCloseComponent({ isUnsaved: this.isUnsaved }))) return false;
    this.isOpen.set(false);
    return true;
  }
}
