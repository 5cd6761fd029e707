/*
 * Draws a charge as a coloured bar inside a battery outline, with the percentage beside it. The
 * input is first reduced to a whole number from 0 to 100, and width, colour and text all derive
 * from that one number.
 */
import { ChangeDetectionStrategy, Component, computed, input } from '@angular/core';
import { readFigure } from '../../dashboards/engine/rows.ts';

/** A drawing of a battery with its charge in percent. */
@Component({
  selector: 'qv-battery',
  changeDetection: ChangeDetectionStrategy.OnPush,
  styles: `
    :host {
      display: inline-flex;
      gap: 4px;
      align-items: center;
    }
    .qv-battery {
      width: 32px;
      height: 16px;
      padding: 2px;
      border: 2px solid var(--ink-soft);
      border-radius: 4px;
      box-sizing: border-box;
    }
    .qv-battery-small {
      width: 24px;
      height: 12px;
      padding: 1px;
      border-width: 1px;
    }
    .qv-battery > span {
      display: block;
      height: 100%;
      border-radius: 1px;
    }
  `,
  template: `
    <span [class]="'qv-battery qv-battery-' + batterySize()" aria-hidden="true">
      <span [style.width.%]="level()" [style.background]="colour()"></span>
    </span>
    <span class="avatar-sub-text">{{ level() }}%</span>
  `,
})
export class QVBatteryComponent {
  readonly dataPercent = input<string | number>(0);
  /** "small" or empty. */
  readonly batterySize = input('');
  /**
   * `|| 0` catches NaN, which would otherwise pass through the rounding and both limits. So 130
   * gives 100, and -5 gives 0.
   */
  protected readonly level = computed(() =>
    Math.min(100, Math.max(0, Math.round(readFigure(this.dataPercent()) || 0))),
  );
  /**
   * The limits apply to the rounded level: 20.4 becomes 20 and is danger, 20.6 becomes 21 and is
   * warning, 51 is good.
   */
  protected readonly colour = computed(() =>
    this.level() <= 20 ? 'var(--danger)' : this.level() <= 50 ? 'var(--warning)' : 'var(--good)',
  );
}
