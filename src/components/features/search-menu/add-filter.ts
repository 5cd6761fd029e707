/*
 * Lists filters with a check box each, and a field for every value that a filter asks for. The
 * list is a two-way model: ticks and answers go through change(), which puts a changed copy in
 * place of the filter and so hands the parent a new list. Fields and answers are matched by
 * position alone, so promptsOf must keep the order in which getFilterExpr takes the answers:
 * condition by condition, value by value. Editing is left to the parent, which is told by the edit
 * output.
 */
import { ChangeDetectionStrategy, Component, input, model, output } from '@angular/core';
import { mdiPencil } from '@mdi/js';
import { isPrompt, type FilterCondition } from '../../../contract/index.ts';
import { IconComponent } from '../../core/icon.ts';
import { findColumn, labelOf, type FilterColumn, type SearchFilter } from './filters.ts';
import { SearchValueComponent } from './value-field.ts';

/**
 * One value to ask for. Its place in the result of promptsOf is also its place in the filter's
 * answers.
 */
interface Prompt {
  column: FilterColumn;
  condition: FilterCondition;
  label: string;
}

/** Filters to tick, with fields for the values that they ask for. */
@Component({
  selector: 'add-filter',
  imports: [IconComponent, SearchValueComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
  styleUrl: './add-filter.css',
  template: `
    @for (filter of filters(); track filter.id; let filterIndex = $index) {
      <div class="qv-filter">
        <div class="qv-filter-head" (dblclick)="onDoubleClick(filter)">
          <label>
            <input
              #tick
              type="checkbox"
              [checked]="filter.isTicked"
              (change)="CheckBoxStatus(tick.checked, filterIndex)"
            />
            <span>
              @for (label of labelsOf(filter); track $index) {
                <span class="qv-filter-label">{{ label }}</span>
              }
            </span>
          </label>
          @if (filter.savedExpression === undefined) {
            <button
              type="button"
              class="qv-icon-button"
              [attr.aria-label]="'Edit ' + filter.name"
              (click)="edit.emit(filter)"
            >
              <qv-icon [path]="pencil" />
            </button>
          }
        </div>
        @for (prompt of promptsOf(filter); track $index) {
          <qv-search-value
            class="qv-filter-value"
            [column]="prompt.column"
            [operator]="prompt.condition.operator"
            [label]="prompt.label"
            [dateFormat]="dateFormat()"
            [value]="filter.answers[$index] ?? ''"
            (changed)="answer($event, filterIndex, $index)"
          />
        }
      </div>
    }
  `,
})
export class AddFilterComponent {
  readonly filters = model.required<readonly SearchFilter[]>();
  /** Columns of the object that is searched. */
  readonly colInfoNodeList = input.required<readonly FilterColumn[]>();
  readonly dateFormat = input.required<string>();
  readonly edit = output<SearchFilter>();

  protected readonly pencil = mdiPencil;

  /**
   * Labels of a filter: the name of a permanent one, else its conditions. A "?" at the end of a name only says that the
   * filter asks for values.
   */
  protected labelsOf({ savedExpression, name, conditions }: SearchFilter): string[] {
    // Compared with undefined, so that a permanent filter with an empty expression still counts as
    // permanent.
    if (savedExpression !== undefined) return [name.replace(/\?$/, '')];
    return conditions.map((condition) => labelOf(condition, this.colInfoNodeList()));
  }

  protected promptsOf({ conditions }: SearchFilter): Prompt[] {
    return conditions.flatMap((condition) => {
      const column = findColumn(this.colInfoNodeList(), condition.column);
      // Fixed values give an empty list and so drop out. A BETWEEN with two prompts on "Order
      // date" gives "Order date from" and "Order date to"; if only the second value is a prompt,
      // its label still ends in "to".
      return condition.values.flatMap((value, end) => {
        const suffix = condition.operator === 'BETWEEN' ? ['from', 'to'][end] : condition.operator;
        return isPrompt(value) ? { column, condition, label: `${column.displayName} ${suffix}` } : [];
      });
    });
  }

  private change(filterIndex: number, changes: Partial<SearchFilter>): void {
    // Builds a new list and a new filter object, because a signal compares by identity and would
    // not report a change made in place. The other filters keep their objects.
    this.filters.update((filters) =>
      filters.map((one, index) => (index === filterIndex ? { ...one, ...changes } : one)),
    );
  }

  /**
   * Leaves the answers as they are, so unticking a filter does not lose what was entered.
   */
  protected CheckBoxStatus(isTicked: boolean, filterIndex: number): void {
    this.change(filterIndex, { isTicked });
  }

  /** Stores a value that the user has entered for a filter. The filter is ticked while it has any value. */
  protected answer(text: string, filterIndex: number, answerIndex: number): void {
    // Replaces an entry but never adds one, so answers must already hold a text for each prompt,
    // as createFilter provides.
    const answers = this.filters()[filterIndex]!.answers.map((one, index) => (index === answerIndex ? text : one));
    // Blanks do not count as a value. With answers "5" and "" the filter is already ticked, and
    // getFilterExpr throws until the second one is filled in.
    this.change(filterIndex, { answers, isTicked: answers.some((one) => one.trim()) });
  }

  protected onDoubleClick(filter: SearchFilter): void {
    // The head of every filter takes double clicks, so permanent filters, which have no edit
    // button either, are kept out here.
    if (filter.savedExpression === undefined) this.edit.emit(filter);
  }
}
