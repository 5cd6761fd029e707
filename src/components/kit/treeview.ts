import {
  afterRenderEffect,
  ChangeDetectionStrategy,
  Component,
  computed,
  input,
  linkedSignal,
  output,
  viewChild,
} from '@angular/core';
import { MatPseudoCheckbox } from '@angular/material/core';
import { MatTree, MatTreeModule } from '@angular/material/tree';
import { mdiChevronDown, mdiChevronRight } from '@mdi/js';
import { DynamicTemplateComponent } from '../core/dynamic-template.ts';
import { IconComponent } from '../core/icon.ts';

export interface TreeItem {
  text: string;
  value?: unknown;
  checked?: boolean;
  collapsed?: boolean;
  disabled?: boolean;
  children?: TreeItem[];
  /** The row that the item stands for. */
  itemData?: Record<string, unknown>;
}

/** Template of the items, and the columns with their values: `{ value: 'emp_code', template: '<b>{{NAME}}</b>' }`. */
export interface TreeLayout {
  /** Column with the values of the items. If it names several, with commas, the first one counts. */
  value?: string;
  template?: string;
  /** Column that names the parent of a row by the parent's value. */
  parent?: string;
}

const defaultTemplate = `<div class="avatar-text-content">
  <span class="avatar-text">{{empname}}</span> <span class="avatar-sub-text">{{designation}}</span>
</div>`;

/** The column with the values of the items. Without a layout, the rows are employees. */
export const valueColumnOf = (layout?: TreeLayout): string => layout?.value?.split(',')[0]?.trim() || 'emp_code';

/** Makes a tree of rows: each stands under the row that its parent column names. */
export function treeOf(rows: readonly (Record<string, unknown> & { id: string })[], layout: TreeLayout): TreeItem[] {
  const { parent = '' } = layout;
  const value = valueColumnOf(layout);
  const items = new Map(
    rows.map((row) => [String(row[value] ?? row.id), { text: row.id, itemData: row, children: [] }]),
  );
  const isBelow = (item: TreeItem, other: TreeItem): boolean =>
    item === other || childrenOf(other).some((child) => isBelow(item, child));
  return [...items.values()].filter((item: TreeItem) => {
    const above: TreeItem | undefined = items.get(String(item.itemData![parent] ?? ''));
    // Rows that name each other as parents stand side by side.
    if (!above || isBelow(above, item)) return true;
    above.children!.push(item);
    return false;
  });
}

type CheckState = 'checked' | 'indeterminate' | 'unchecked';
/** How an item shows in the tree. The level of the outermost items is 0. */
interface TreeNode {
  state: CheckState;
  level: number;
}

const childrenOf = ({ children }: TreeItem): TreeItem[] => children ?? [];
/** The lowest items below an item, or the item itself when it has none. */
export const leavesOf = (item: TreeItem): TreeItem[] =>
  childrenOf(item).length ? childrenOf(item).flatMap(leavesOf) : [item];

/**
 * Items below each other, with boxes to check. A parent and its children are checked together; `onSelect` tells the
 * values of the checked leaves.
 */
@Component({
  selector: 'qv-treeview',
  imports: [DynamicTemplateComponent, IconComponent, MatPseudoCheckbox, MatTreeModule],
  changeDetection: ChangeDetectionStrategy.OnPush,
  styles: `
    .treeview,
    .treeview-LExpand,
    .treeview-RExpand {
      max-height: 400px;
      overflow: auto;
    }
    mat-tree-node {
      gap: var(--space-2);
      min-height: 44px;
      cursor: pointer;
    }
    mat-tree-node:focus-visible {
      outline-offset: -2px;
    }
    mat-tree-node[aria-disabled='true'] {
      opacity: 0.5;
      cursor: default;
    }
    mat-pseudo-checkbox {
      flex: none;
    }
    .qv-tree-content {
      flex: 1;
      min-width: 0;
    }
    .qv-tree-left {
      order: -1;
    }
    /* As wide as the arrow of an item that opens */
    .qv-tree-gap {
      flex: 0 0 44px;
    }
  `,
  template: `
    <div [class]="containerClass()">
      <mat-tree #tree [dataSource]="items()" [childrenAccessor]="childrenOf">
        <mat-tree-node
          *matTreeNodeDef="let item"
          matTreeNodePadding
          matTreeNodePaddingIndent="24"
          [isExpandable]="childrenOf(item).length > 0"
          [isDisabled]="item.disabled"
          [cdkTreeNodeTypeaheadLabel]="item.text"
          [attr.aria-checked]="hasBoxes() ? ariaOf(item) : null"
          (activation)="toggle(item)"
          (click)="toggle(item)"
        >
          @if (hasBoxes()) {
            <mat-pseudo-checkbox [state]="nodeOf(item).state" />
          }
          <span class="qv-tree-content">
            @if (templateOf(item); as template) {
              <dynamic-template [template]="template" [context]="item.itemData" />
            } @else {
              {{ item.text }}
            }
          </span>
          @if (childrenOf(item).length) {
            <button
              type="button"
              class="qv-icon-button"
              matTreeNodeToggle
              tabindex="-1"
              [class.qv-tree-left]="isLeft()"
              [attr.aria-label]="(tree.isExpanded(item) ? 'Close ' : 'Open ') + item.text"
            >
              <qv-icon [path]="tree.isExpanded(item) ? icons.open : icons.closed" />
            </button>
          } @else if (isLeft() && isDeep()) {
            <span class="qv-tree-left qv-tree-gap"></span>
          }
        </mat-tree-node>
      </mat-tree>
    </div>
  `,
})
export class QVTreeviewComponent {
  readonly items = input.required<TreeItem[]>();
  readonly layout = input<TreeLayout>();
  /** "right-expand", "left-expand", "multi-key-expand" with templates of the parent, or a plain list of texts. */
  readonly itemTemplate = input('');
  /** Templates by level. The last one also serves for all levels below it. */
  readonly itemTemplates = input<string[]>([]);
  readonly selectedValues = input<readonly string[] | null>([]);
  readonly expansioIconPos = input('right');
  /** Without boxes, a press on an item opens and closes it. */
  readonly hasBoxes = input(true);
  readonly onSelect = output<string[]>();

  protected readonly icons = { open: mdiChevronDown, closed: mdiChevronRight };
  protected readonly childrenOf = childrenOf;
  private readonly tree = viewChild.required<MatTree<TreeItem>>('tree');
  private readonly valueField = computed(() => valueColumnOf(this.layout()));
  protected readonly isLeft = computed(
    () => this.itemTemplate() === 'left-expand' || this.expansioIconPos() === 'left',
  );
  protected readonly isDeep = computed(() => this.items().some((item) => childrenOf(item).length > 0));
  protected readonly containerClass = computed(() => {
    if (!this.itemTemplate().endsWith('-expand')) return 'treeview';
    return this.itemTemplate() === 'left-expand' ? 'treeview-LExpand' : 'treeview-RExpand';
  });

  private readonly selected = computed(() => new Set(this.selectedValues() ?? []));
  private readonly checkedLeaves = linkedSignal(() => {
    const find = (item: TreeItem, isChecked: boolean): TreeItem[] => {
      const checked = isChecked || Boolean(item.checked);
      if (childrenOf(item).length) return childrenOf(item).flatMap((child) => find(child, checked));
      return checked || this.selected().has(this.valueOf(item)) ? [item] : [];
    };
    return new Set(this.items().flatMap((item) => find(item, false)));
  });

  /** State and depth of all items, worked out once for each change. */
  private readonly nodes = computed(() => {
    const nodes = new Map<TreeItem, TreeNode>();
    const visit = (item: TreeItem, level: number): CheckState => {
      const states = new Set(childrenOf(item).map((child) => visit(child, level + 1)));
      const own = this.checkedLeaves().has(item) ? 'checked' : 'unchecked';
      const together = states.size > 1 ? 'indeterminate' : ([...states][0] ?? own);
      // An item may be selected without those below it, when a search has hidden them.
      const isAlone = states.size > 0 && together === 'unchecked' && this.selected().has(this.valueOf(item));
      const state = isAlone ? 'indeterminate' : together;
      nodes.set(item, { state, level });
      return state;
    };
    for (const item of this.items()) visit(item, 0);
    return nodes;
  });
  protected nodeOf = (item: TreeItem): TreeNode => this.nodes().get(item) ?? { state: 'unchecked', level: 0 };
  protected ariaOf = (item: TreeItem): string =>
    ({ checked: 'true', indeterminate: 'mixed', unchecked: 'false' })[this.nodeOf(item).state];

  constructor() {
    afterRenderEffect(() => {
      const open = (item: TreeItem): void => {
        if (!childrenOf(item).length) return;
        if (!item.collapsed) this.tree().expand(item);
        childrenOf(item).forEach(open);
      };
      this.items().forEach(open);
    });
  }

  private valueOf({ itemData, value }: TreeItem): string {
    return String(itemData?.[this.valueField()] ?? (itemData ? '' : (value ?? '')));
  }

  protected templateOf(item: TreeItem): string {
    if (!item.itemData) return '';
    const templates = this.itemTemplate() === 'multi-key-expand' ? this.itemTemplates() : [];
    const template = templates[this.nodeOf(item).level] ?? templates.at(-1) ?? this.layout()?.template;
    return template || ('empname' in item.itemData ? defaultTemplate : '');
  }

  protected toggle(item: TreeItem): void {
    if (item.disabled) return;
    if (!this.hasBoxes()) return this.tree().toggle(item);
    const checked = new Set(this.checkedLeaves());
    const enabledLeaves = leavesOf(item).filter(({ disabled }) => !disabled);
    const isChecked = enabledLeaves.every((leaf) => checked.has(leaf));
    for (const leaf of enabledLeaves) {
      if (isChecked) checked.delete(leaf);
      else checked.add(leaf);
    }
    this.checkedLeaves.set(checked);
    const leaves = this.items().flatMap(leavesOf);
    this.onSelect.emit(
      leaves
        .filter((leaf) => checked.has(leaf))
        .map((leaf) => this.valueOf(leaf))
        .filter(Boolean),
    );
  }
}
