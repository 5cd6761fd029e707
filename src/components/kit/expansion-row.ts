/*
 * Draws the head of a collapsible entry and leaves the opening to its parent. A press emits
 * toggled, the parent changes isOpen, and the new value comes back as aria-expanded, which also
 * turns the arrow through a style rule. The projected content is placed below the head whatever
 * isOpen says, so the parent has to leave it out while the row is closed.
 */
import { ChangeDetectionStrategy, Component, input, output } from '@angular/core';
import { mdiChevronDown } from '@mdi/js';
import { IconComponent } from '../core/icon.ts';
import { PictureComponent } from '../core/picture.ts';

/**
 * An entry of a list that opens under its name. Its content shows below, and the icon where there is no picture:
 * `<qv-expansion-row name="Home" [icon]="person" [isOpen]="isOpen()" (toggled)="toggle()">…</qv-expansion-row>`
 */
@Component({
  selector: 'qv-expansion-row',
  imports: [IconComponent, PictureComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
  styles: `
    :host {
      display: block;
      margin-bottom: var(--space-2);
      border-radius: var(--radius);
      background: var(--paper);
      box-shadow: var(--shadow);
    }
    .qv-expansion-head {
      display: flex;
      align-items: center;
      gap: var(--space-3);
      width: 100%;
      min-height: 60px;
      padding: var(--space-2) var(--space-3);
      border: 0;
      color: var(--ink);
      background: none;
      text-align: start;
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
    .qv-expansion-text {
      display: grid;
      flex: 1;
      min-width: 0;
      overflow-wrap: anywhere;
    }
    .qv-expansion-warning {
      color: var(--warning);
      font-size: var(--text-s);
    }
    .qv-expansion-mark {
      color: var(--ink-soft);
      transition: rotate var(--motion);
    }
    [aria-expanded='true'] > .qv-expansion-mark {
      rotate: 180deg;
    }
  `,
  template: `
    <button type="button" class="qv-expansion-head" [attr.aria-expanded]="isOpen()" (click)="toggled.emit()">
      <qv-picture [src]="picture()"><qv-icon [path]="icon()" /></qv-picture>
      <span class="qv-expansion-text">
        <b>{{ name() }}</b>
        @if (note()) {
          <span class="avatar-sub-text">{{ note() }}</span>
        }
        @if (warning()) {
          <span class="qv-expansion-warning">{{ warning() }}</span>
        }
      </span>
      <qv-icon class="qv-expansion-mark" [path]="mark" />
    </button>
    <ng-content />
  `,
})
export class ExpansionRowComponent {
  readonly name = input.required<string>();
  readonly note = input('');
  readonly warning = input('');
  /**
   * Undefined is allowed so that an optional property can be bound as it is. The icon is handed to
   * the picture element as its content in either case, which is why icon is required even for
   * entries that have a picture.
   */
  readonly picture = input<string | undefined>('');
  readonly icon = input.required<string>();
  /**
   * There is no conversion from an attribute here, so it needs a binding to a real boolean. False
   * is written as aria-expanded="false", which tells a screen reader that the row can be opened.
   */
  readonly isOpen = input(false);
  readonly toggled = output<void>();
  /**
   * One arrow serves both states: it points down when closed, and the style rule for
   * aria-expanded="true" rotates it by 180 degrees.
   */
  protected readonly mark = mdiChevronDown;
}
