/*
 * Takes a new password twice, checks it at each keystroke and sends its digest to the server.
 * Input in the first field runs the validator, which marks the shared rules that the template
 * draws; the repeated text is compared by a computed value. Saving demands both checks, then
 * empties the fields and tells the opener to close. The user must be set on the rule service
 * before typing begins, because the validator reads him from there.
 */
import { NgTemplateOutlet } from '@angular/common';
import {
  ChangeDetectionStrategy,
  Component,
  computed,
  inject,
  input,
  output,
  signal,
  type OnInit,
} from '@angular/core';
import { mdiCheckCircle, mdiCircleOutline } from '@mdi/js';
import { invitationsPath, passwordDigest, type PluginConfig } from '../../../contract/index.ts';
import { Attempt } from '../../core/attempt.ts';
import { IconComponent } from '../../core/icon.ts';
import { MessageComponent } from '../../core/message.ts';
import { compDataOf, type PluginComponent } from '../../core/plugin-host.ts';
import { AlertDialogService } from '../../kit/alert-dialog.ts';
import { NewPasswordValidator, PasswordRuleService, type PasswordUser } from './password-rules.ts';

/** Data of the opener: the user, and the code of the invitation that he has accepted. */
export type NewPasswordData = PasswordUser & { code: string };

/** Sets a new password for an invited user. The rules that it meets turn green while it is typed. */
@Component({
  selector: 'new-password',
  imports: [IconComponent, MessageComponent, NgTemplateOutlet],
  changeDetection: ChangeDetectionStrategy.OnPush,
  styles: `
    :host {
      display: block;
      max-width: 480px;
      margin: 0 auto;
      padding: var(--space-3);
    }
    form {
      display: grid;
      gap: var(--space-3);
    }
    .qv-password-box {
      display: flex;
      align-items: center;
      gap: var(--space-2);
    }
    ul {
      display: grid;
      gap: var(--space-2);
      margin: 0;
      padding: 0;
      list-style: none;
    }
    li {
      display: flex;
      gap: var(--space-2);
    }
    .statusCondition {
      color: var(--danger);
    }
    .statusCondition.qv-password-met {
      color: var(--good);
    }
  `,
  template: `
    <ng-template #indicator let-isValid>
      <qv-icon class="statusCondition" [class.qv-password-met]="isValid" [path]="isValid ? met : unmet" />
    </ng-template>
    <form (submit)="$event.preventDefault(); save()">
      <label>
        New password of {{ name() }}
        <span class="qv-password-box">
          <input
            #first
            type="password"
            class="qv-field"
            autocomplete="new-password"
            [value]="password()"
            (input)="enter(first.value)"
          />
          <ng-container [ngTemplateOutlet]="indicator" [ngTemplateOutletContext]="{ $implicit: valid() }" />
        </span>
      </label>
      <ul aria-label="Rules">
        @for (rule of rules.statusArray; track rule.id) {
          @let isMet = rule.status() !== 'unchecked';
          <li>
            <ng-container [ngTemplateOutlet]="indicator" [ngTemplateOutletContext]="{ $implicit: isMet }" />
            <span class="statusDescription"
              ><span class="cdk-visually-hidden">{{ isMet ? 'Met:' : 'Not met:' }}</span> {{ rule.description }}</span
            >
          </li>
        }
      </ul>
      <label>
        Repeat the password
        <span class="qv-password-box">
          <input
            #second
            type="password"
            class="qv-field"
            autocomplete="new-password"
            [value]="confirmation()"
            (input)="confirmation.set(second.value)"
          />
          <ng-container [ngTemplateOutlet]="indicator" [ngTemplateOutletContext]="{ $implicit: valid2() }" />
        </span>
      </label>
      <qv-message [loading]="saving.isRunning()" [failure]="saving.failure()" />
      <button type="submit" class="qv-main-button" [disabled]="saving.isRunning()">Save</button>
    </form>
  `,
})
export class NewPasswordComponent implements OnInit, PluginComponent {
  readonly pluginMetadata = input.required<PluginConfig>();
  readonly selected = output<unknown>();

  /**
   * The validator injects the same instance, so the user and the rule states that are set through
   * one are seen by the other.
   */
  protected readonly rules = inject(PasswordRuleService);
  private readonly validator = inject(NewPasswordValidator);
  private readonly dialogs = inject(AlertDialogService);
  /**
   * The cast checks nothing at run time. Partial makes each reader deal with a field that the
   * opener left out.
   */
  private readonly data = computed(() => compDataOf(this.pluginMetadata()) as Partial<NewPasswordData>);
  /**
   * First name "Asha" without a last name gives "Asha"; with neither, the user code is shown, and
   * "the user" if that is missing too.
   */
  protected readonly name = computed(() => {
    const { firstName, lastName, userCode } = this.data();
    return [firstName, lastName].filter(Boolean).join(' ') || userCode || 'the user';
  });
  protected readonly password = signal('');
  protected readonly confirmation = signal('');
  /** True when all rules are met. */
  protected readonly valid = signal(false);
  /** True when the password was repeated without a mistake. */
  protected readonly valid2 = computed(() => Boolean(this.password()) && this.password() === this.confirmation());
  protected readonly saving = new Attempt();
  protected readonly met = mdiCheckCircle;
  protected readonly unmet = mdiCircleOutline;

  ngOnInit(): void {
    // Without this, typed passwords would be compared with the names of the user of an earlier
    // screen.
    this.rules.user = this.data();
    // This resets the rules, which still have their state from the last screen.
    this.enter('');
  }
  /**
   * Text that breaks the rules counts too; the repeated password alone does not.
   */
  isUnsaved = (): boolean => Boolean(this.password());

  protected enter(password: string): void {
    this.password.set(password);
    // Validating also sets the state of each rule, so it must run on every change. For a user with
    // last name "Cre", "Secret1" breaks only the second rule, as SECRET1 contains CRE; the result
    // is { error2: true }, and valid becomes false.
    this.valid.set(this.validator.validate({ value: password }) === null);
    this.saving.failure.set('');
  }

  protected async save(): Promise<void> {
    // A second submit may arrive before the disabled button is drawn.
    if (this.saving.isRunning()) return;
    // An empty password ends here, since it breaks every rule. "Secret1" repeated as "Secret2" can
    // pass this line and is stopped by the next one.
    if (!this.valid()) return this.saving.failure.set('This password does not meet all rules yet.');
    if (!this.valid2()) return this.saving.failure.set('The two passwords are not the same.');
    await this.saving.run(async () => {
      // The parameters are escaped here and parsed again in changePassword(), so special
      // characters in the code survive the way.
      const body = new URLSearchParams({ code: this.data().code ?? '', newPwdSHA256: passwordDigest(this.password()) });
      // A rejection skips the steps below: the typed passwords stay, and no success is reported.
      await this.rules.changePassword(`${invitationsPath}/password`, String(body));
      this.confirmation.set('');
      // Emptying the password makes isUnsaved() false before the opener is told to close.
      this.enter('');
      this.selected.emit({ id: 'close' });
      // The name comes from the opener's data, not from the fields, so it is still there after
      // they were emptied.
      this.dialogs.alert('New Password', `${this.name()} can sign in with the new password now.`);
    });
  }
}
