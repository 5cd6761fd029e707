import { ChangeDetectionStrategy, Component, computed, input, output, signal, type OnInit } from '@angular/core';
import { mdiClose } from '@mdi/js';
import { messageOf } from '../../../base/index.ts';
import { isPrompt, filterOperators, type FilterCondition, type FilterOperator } from '../../../contract/index.ts';
import { IconComponent } from '../../core/icon.ts';
import {
  offeredColumns,
  promptValuesOf,
  readFilterRecord,
  readValues,
  writeFilterRecord,
  type FilterColumn,
  type FilterRecord,
  type RemovalRecord,
} from './filters.ts';
import { SearchValueComponent } from './value-field.ts';

/** A condition while it is being entered. */
interface Row {
  id: number;
  column: FilterColumn | null;
  operator: FilterOperator | '';
  /** True when the user is asked for the value each time he ticks the filter. */
  isAsking: boolean;
  /** The entered values: two for the operator BETWEEN, else one. */
  texts: readonly string[];
  joint: FilterCondition['joint'];
}

let lastRowId = 0;
const blankRow = (): Row => ({ id: ++lastRowId, column: null, operator: '', isAsking: false, texts: [''], joint: '' });

const noColumn = 'No Filter Expression Is Created !';
const noOperator = 'Please ! Select Appropriate Operator(s) From The Operators List.';

/** Builds a filter of conditions that are joined by And and Or. */
@Component({
  selector: 'custom-filter',
  imports: [IconComponent, SearchValueComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
  styleUrl: './custom-filter.css',
  templateUrl: './custom-filter.html',
})
export class CustomFilterComponent implements OnInit {
  /** The filter to edit; null for a new one. */
  readonly editFilterJson = input<FilterRecord | null>(null);
  /** Columns of the object that is searched. */
  readonly colInfoNodeList = input.required<readonly FilterColumn[]>();
  readonly dateFormat = input.required<string>();
  readonly onClose = output<void>();
  readonly onDone = output<FilterRecord>();
  readonly onRemove = output<RemovalRecord>();

  protected readonly remove = mdiClose;
  protected readonly fields = computed(() => offeredColumns(this.colInfoNodeList()));
  protected readonly operators = filterOperators;
  protected readonly rows = signal<readonly Row[]>([blankRow()]);
  protected readonly fault = signal('');

  ngOnInit(): void {
    const record = this.editFilterJson();
    if (!record) return;
    this.rows.set(
      readFilterRecord(record, this.colInfoNodeList()).map(({ column, operator, values, joint }) => ({
        ...{ id: ++lastRowId, operator, joint },
        column: this.fields().find(({ physicalName }) => physicalName === column) ?? null,
        isAsking: values.some(isPrompt),
        texts: values.some(isPrompt) ? values.map(() => '') : operator === 'IN' ? [values.join()] : values,
      })),
    );
  }

  protected change(row: Row, changes: Partial<Row>): void {
    this.fault.set('');
    this.rows.update((all) => all.map((one) => (one.id === row.id ? { ...one, ...changes } : one)));
  }

  protected chooseColumn(row: Row, logicalName: string): void {
    const column = this.fields().find((one) => one.logicalName === logicalName) ?? null;
    this.change(row, { column, texts: row.texts.map(() => '') });
  }

  protected chooseOperator(row: Row, text: string): void {
    const operator = filterOperators.find((one) => one === text) ?? '';
    const isPair = operator === 'BETWEEN';
    // The new operator may need another kind of field, which cannot take the entered value.
    const needsOtherField = isPair !== (row.operator === 'BETWEEN') || (operator === 'IN') !== (row.operator === 'IN');
    this.change(row, { operator, ...(needsOtherField && { texts: isPair ? ['', ''] : [''] }) });
  }

  /**
   * The fields for the values of a condition. Their keys change with the column and the operator, so that each gets its
   * own kind of field.
   */
  protected endsOf({ column, operator, isAsking, texts }: Row) {
    if (!column || !operator || isAsking) return [];
    return texts.map((text, at) => {
      const label = texts.length > 1 ? ['From', 'To'][at]! : 'Value';
      return { key: `${column.physicalName} ${operator} ${at}`, label, operator, text };
    });
  }

  protected write(row: Row, end: number, text: string): void {
    const texts = this.rows().find(({ id }) => id === row.id)!.texts;
    this.change(row, { texts: texts.map((one, at) => (at === end ? text : one)) });
  }

  /** Joins a condition to the next one. A joint at the last condition adds a new condition. */
  protected onSelectAndOR(row: Row, list: HTMLSelectElement): void {
    const joint = list.value as Row['joint'];
    if (joint && !row.column) {
      list.value = '';
      this.fault.set(noColumn);
      return;
    }
    this.change(row, { joint });
    if (joint && this.rows().at(-1)!.id === row.id) this.rows.update((all) => [...all, blankRow()]);
  }

  /** Removes a condition. The one that is last then loses its joint. */
  protected removeRow(row: Row): void {
    this.fault.set('');
    this.rows.update((all) => {
      const others = all.filter(({ id }) => id !== row.id);
      return others.map((one, at) => (at === others.length - 1 ? { ...one, joint: '' } : one));
    });
  }

  /** Makes a condition of an entered row. Throws, in words for the user, when something is missing. */
  private conditionOf({ column, operator, isAsking, texts, joint }: Row): FilterCondition {
    if (!column) throw new Error(noColumn);
    if (!operator) throw new Error(noOperator);
    const values = isAsking ? promptValuesOf(operator) : readValues(column, operator, texts, this.dateFormat());
    return { column: column.physicalName, operator, values, joint };
  }

  protected done(): void {
    try {
      const conditions = this.rows().map((row) => this.conditionOf(row));
      const { selectedInputFieldIndx = null, editselectedFilterName = '' } = this.editFilterJson() ?? {};
      const replaced = { selectedInputFieldIndx, editselectedFilterName };
      this.onDone.emit(writeFilterRecord(conditions, this.colInfoNodeList(), replaced));
    } catch (error) {
      this.fault.set(messageOf(error));
    }
  }

  protected removeFilter({ selectedInputFieldIndx, editselectedFilterName }: FilterRecord): void {
    this.onRemove.emit({ editselectedInputFieldIndx: selectedInputFieldIndx ?? -1, editselectedFilterName });
  }
}
