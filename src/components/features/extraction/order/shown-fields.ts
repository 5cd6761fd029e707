import { computed, inject, Injectable, signal } from '@angular/core';
import type { FormField, TransactionRow } from '../../../../contract/index.ts';
import { toggled } from '../../../core/toggled.ts';
import { EditorPophelpService } from './editor-pophelp-service.ts';
import { EditorRequestService } from './editor-request-service.ts';
import { isLookupDisabled } from './lookup-rights.ts';
import { OpenOrder, rowKeyOf } from './open-order.ts';

/** A group of header fields with a title. */
interface GroupBox {
  name: string;
  title: string;
  fields: FormField[];
}

/** The fields that the order editor shows: the header's in groups, the lines' in columns, all with their errors. */
@Injectable()
export class ShownFields {
  private readonly order = inject(OpenOrder);
  private readonly popHelp = inject(EditorPophelpService);
  private readonly requests = inject(EditorRequestService);
  /** "A" adds an order, "E" edits one, "V" only shows it. */
  readonly editFlag = signal('V');
  readonly isReadOnly = computed(() => this.editFlag() === 'V');
  /** Names of the closed groups. The one for discount schemes has many fields, and is closed at first. */
  private readonly closedGroups = signal<ReadonlySet<string>>(new Set(['schemes']));

  readonly groups = computed((): GroupBox[] => {
    const [{ fields, groupBoxes }] = this.order.layouts();
    const values = this.order.header()?.values ?? {};
    // A field that only the suite fills is shown when it has a value.
    const shownFields = fields.filter(
      (field) => field.visible && (!this.isFieldReadOnly(1, field) || values[field.name]),
    );
    return [{ name: '', title: 'Order' }, ...groupBoxes]
      .map(({ name, title }) => ({ name, title, fields: shownFields.filter(({ groupBox }) => groupBox === name) }))
      .filter((group) => group.fields.length);
  });
  readonly columns = computed(() => this.order.layouts()[1].fields.filter(({ visible }) => visible));
  /** Names of the shown fields: those of the header, then those of the lines. */
  private readonly shownNames = computed(() =>
    [this.groups().flatMap(({ fields }) => fields), this.columns()].map((all) => new Set(all.map(({ name }) => name))),
  );

  readonly isExpanded = (name: string): boolean => !this.closedGroups().has(name);
  hideShowGroupBtn(name: string): void {
    this.closedGroups.update((closed) => toggled(closed, name));
  }
  showGroups(areOpen: boolean): void {
    this.closedGroups.set(new Set(areOpen ? [] : this.groups().map(({ name }) => name)));
  }

  isFieldReadOnly(formNo: number, { name, readOnly }: FormField): boolean {
    const isLocked = this.hasLookup(name) && isLookupDisabled(formNo, name, this.editFlag());
    return this.isReadOnly() || readOnly || isLocked;
  }
  hasLookup(name: string): boolean {
    return this.popHelp.findDefinition(name) !== undefined;
  }

  /** Returns the error of a field in a row. Without a name, the first error that belongs to no shown field. */
  findFault(row: TransactionRow, name?: string): string {
    const errors = this.requests.allValidationResponse().get(rowKeyOf(row)) ?? [];
    const isShown = (column = '') => this.shownNames()[row.formNo - 1]!.has(column);
    return errors.find(({ column }) => (name ? column === name : !isShown(column)))?.message ?? '';
  }
  hasFaults(row: TransactionRow): boolean {
    return this.requests.allValidationResponse().has(rowKeyOf(row));
  }

  /** The first error of the order. It is also shown beside the buttons, because its row may be scrolled away. */
  readonly firstFault = computed(() => {
    const errors = this.requests.allValidationResponse();
    const messageIn = (row: TransactionRow | null | undefined) => row && errors.get(rowKeyOf(row))?.[0]?.message;
    const lines = this.order.lines();
    const index = lines.findIndex(messageIn);
    return messageIn(this.order.header()) || (index < 0 ? '' : `Line ${index + 1}: ${messageIn(lines[index])}`);
  });
}
