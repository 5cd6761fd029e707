/*
 * Shows a task form whose fields come from the server and whose first values come from the row in
 * the plugin's metadata. On init it derives those values, opens a store for unfinished entries
 * under a key made of them, and loads the fields together with entries kept earlier. Typing and
 * picking both end in `enter`, which updates the values and stores them again. Saving waits for
 * running searches, checks that each field is filled, sends the task and asks the host to close
 * the form.
 */
import {
  ChangeDetectionStrategy,
  Component,
  computed,
  DestroyRef,
  inject,
  input,
  output,
  signal,
  viewChildren,
  type OnInit,
} from '@angular/core';
import { MatFormFieldModule } from '@angular/material/form-field';
import { MatInputModule } from '@angular/material/input';
import { messageOf, plainAlert } from '../../../base/index.ts';
import type { DashboardRow, PluginConfig, UserTaskField } from '../../../contract/index.ts';
import { Attempt } from '../../core/attempt.ts';
import { FormWork } from '../../core/stored-work.ts';
import { MessageComponent } from '../../core/message.ts';
import { compDataOf, type PluginComponent } from '../../core/plugin-host.ts';
import { textIn } from '../../dashboards/engine/rows.ts';
import { taskOf } from '../../dashboards/panels/model/user-task.ts';
import { UserTaskService } from '../../dashboards/panels/user-task-service.ts';
import { QVAutosuggestComponent } from '../../kit/autosuggest.ts';
import { addressOfLookup, type SuggestItem } from '../../kit/suggestions.ts';

/** The form of a new task. It begins with values of the row that it was opened from. */
@Component({
  selector: 'user-task',
  imports: [MatFormFieldModule, MatInputModule, MessageComponent, QVAutosuggestComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
  styles: `
    :host {
      display: block;
      max-width: var(--measure);
      margin: 0 auto;
      padding: var(--space-4) var(--space-3);
    }
    .qv-task-field {
      display: flex;
      align-items: flex-start;
      gap: var(--space-3);
      margin-bottom: var(--space-3);
    }
    .qv-task-icon {
      display: grid;
      flex: none;
      place-items: center;
      width: 40px;
      height: 40px;
      margin-top: 8px;
      border-radius: 50%;
      color: #fff;
      background: var(--mat-sys-primary);
      font-weight: 600;
    }
    .qv-task-input {
      flex: 1;
      min-width: 0;
    }
    .qv-main-button {
      display: block;
      margin-inline-start: auto;
    }
  `,
  template: `
    <qv-message [loading]="loading.isRunning()" [failure]="loading.failure()" (retry)="load()" />
    <form (submit)="$event.preventDefault(); save()">
      @for (field of fields(); track field.name) {
        <div class="qv-task-field">
          <span class="qv-task-icon" aria-hidden="true">{{ field.label[0] }}</span>
          @if (field.autosuggest; as source) {
            <qv-autosuggest
              class="qv-task-input"
              isPophelp
              minlength="1"
              [qvPlaceholder]="field.label"
              [dataSource]="addressOfLookup(source.obj_name, source.field_name)"
              [qvValue]="initialNames[field.name] ?? ''"
              (onChangeValue)="enter(field, '')"
              (onSelectionChange)="pick(field, $event)"
            />
          } @else {
            <mat-form-field class="qv-task-input" appearance="outline" subscriptSizing="dynamic">
              <mat-label>{{ field.label }}</mat-label>
              @if (field.type === 'dd') {
                <select #list matNativeControl (change)="enter(field, list.value)">
                  <option value=""></option>
                  @for (value of field.values; track value) {
                    <option [selected]="value === values()[field.name]" [value]="value">{{ value }}</option>
                  }
                </select>
              } @else {
                <input #box matInput [value]="values()[field.name] ?? ''" (input)="enter(field, box.value)" />
              }
            </mat-form-field>
          }
        </div>
      }
      @if (fields().length) {
        <qv-message [failure]="saveFailure()" />
        <button type="submit" class="qv-main-button" [disabled]="isSaving()">
          {{ isSaving() ? 'Saving…' : 'Save' }}
        </button>
      }
    </form>
  `,
})
export class UserTaskComponent implements OnInit, PluginComponent {
  readonly pluginMetadata = input.required<PluginConfig>();
  readonly selected = output<unknown>();

  /** Fields of the form. Those of the type "dd" are drop-down lists. */
  protected readonly fields = signal<UserTaskField[]>([]);
  protected readonly loading = new Attempt();
  protected readonly saveFailure = signal('');
  protected readonly isSaving = signal(false);
  /**
   * Repeated as a member because a template can only reach members of its class.
   */
  protected readonly addressOfLookup = addressOfLookup;
  private readonly service = inject(UserTaskService);
  /**
   * The boxes that `send` waits for, since a search that is still running may yet pick an entry.
   */
  private readonly suggestions = viewChildren(QVAutosuggestComponent);
  /**
   * Without `feedData` the form starts from an empty row.
   */
  private readonly row = computed(() => (compDataOf(this.pluginMetadata()).feedData as DashboardRow | undefined) ?? {});
  /** Names that stand in the fields for the codes of the row. */
  protected initialNames: Record<string, string> = {};
  /** Names of the chosen records, by field. */
  private names: Record<string, string> = {};

  /**
   * Entries by field name. A field with suggestions has the code here, while its shown name is in
   * `names`.
   */
  protected readonly values = signal<Record<string, string>>({});
  /**
   * True from the first edit, or from the start when stored entries came back; only a successful
   * save clears it.
   */
  private isDirty = false;
  /**
   * Assigned in `ngOnInit`, because its key depends on an input that cannot be read in the
   * constructor.
   */
  private work!: FormWork<{ values: Record<string, string>; names: Record<string, string> }>;

  constructor() {
    // Registered here but run on destruction, which is why `work` is looked up inside the
    // function.
    inject(DestroyRef).onDestroy(() => this.work.end());
  }

  ngOnInit(): void {
    this.values.set(taskOf(this.row()));
    // The name that the box of the assigned person shows instead of the code.
    this.names = { USER_ID__ASSIGNED: textIn(this.row(), 'EMP_NAME') };
    // The key uses the values before any edit, so the same row finds its stored entries again. It
    // must be built before `load`, which may replace the values.
    this.work = new FormWork(`user-task/${JSON.stringify(this.values())}`);
    void this.load();
  }
  /**
   * Stays true after a failed save, since the entries are then still in the form alone.
   */
  isUnsaved = (): boolean => this.isDirty;

  protected async load(): Promise<void> {
    // Both answers are awaited before anything is drawn, so the boxes appear once, with the stored
    // entries already in them.
    const ask = async () => ({ fields: await this.service.getFields(), entered: await this.work.find() });
    await this.loading.load(ask, ({ fields, entered }) => {
      // Stored entries replace the values of the row as a whole; they are not merged field by
      // field.
      if (entered) {
        this.values.set(entered.values);
        this.names = entered.names;
        this.isDirty = true;
      }
      // Must come before the fields are set, which draws the boxes with these names. It is kept
      // apart from `names` because a later pick would otherwise change `qvValue` and reset the
      // text of the box.
      this.initialNames = { ...this.names };
      this.fields.set(fields);
    });
  }

  protected enter({ name }: UserTaskField, value: string): void {
    this.isDirty = true;
    this.saveFailure.set('');
    this.values.update((values) => ({ ...values, [name]: value }));
    // Stored on each change, so that an app that ends without warning loses nothing already
    // entered.
    this.work.keep({ values: this.values(), names: this.names });
  }
  /**
   * Typing into a suggestion box enters an empty text, so a name without a pick counts as missing;
   * the pick brings the code.
   */
  protected pick(field: UserTaskField, { value, displayChipText }: SuggestItem): void {
    // Set before `enter`, which stores the names along with the values; the other way round the
    // old name would be stored.
    this.names = { ...this.names, [field.name]: displayChipText };
    this.enter(field, value);
  }

  protected async save(): Promise<void> {
    // The button is disabled only at the next drawing, so a quick second submit can still get here
    // and would send the task twice.
    if (this.isSaving()) return;
    this.isSaving.set(true);
    await this.send();
    // Reached after a failed save too, because `send` turns that error into a text.
    this.isSaving.set(false);
  }
  private async send(): Promise<void> {
    // The answer to a search may pick the only match and so change the values. They must therefore
    // be read after this line.
    await Promise.all(this.suggestions().map((box) => box.whenSearched()));
    const values = this.values();
    // Every field is required, and spaces alone do not fill one. Only the first gap in the order
    // of the form is named.
    const missing = this.fields().find(({ name }) => !values[name]?.trim());
    if (missing) return this.saveFailure.set(`Please fill in "${missing.label}".`);
    this.saveFailure.set('');
    try {
      // Values of the row that have no field in the form go along; where both have one, the
      // entered value wins.
      const words = await this.service.saveUserTask({ ...taskOf(this.row()), ...values }, this.work.reference);
      // Cleared before "close" is emitted, so a host that then asks `isUnsaved` is told false.
      this.isDirty = false;
      // The server's own words come first. If it sends none, the text is made from the name, as in
      // "Task created/changed for Omar Haddad".
      plainAlert(words || `Task created/changed for ${this.names.USER_ID__ASSIGNED}`);
      this.selected.emit({ id: 'close' });
    } catch (error) {
      // The form stays open with its entries, so the user can simply save again.
      this.saveFailure.set(messageOf(error));
    }
  }
}
