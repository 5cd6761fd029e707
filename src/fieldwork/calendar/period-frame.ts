import { h, onPointer, Widget } from '../../kit/index.ts';
import { suiteAddress } from '../../net/index.ts';

/** The suite's own summary of a month, floating over the calendar. The user moves it out of his way. */
export class PeriodFrame extends Widget {
  private readonly frame = h('iframe', { class: 'Frame-Calendar', title: 'Summary of the month' });
  private offset = { right: 0, down: 0 };

  constructor(private readonly argument: string) {
    const handle = h('div', { id: 'dragPositioner', class: 'dbrDraggerIcon' });
    super(h('div', { id: 'calendarDbrFrame' }, handle));
    this.element.append(this.frame);
    const shiftBy = ({ right, down }: { right: number; down: number }) =>
      (this.element.style.transform = `translate(${this.offset.right + right}px, ${this.offset.down + down}px)`);
    onPointer(this, {
      pull: () => ({
        move: shiftBy,
        drop: ({ right, down }) => (this.offset = { right: this.offset.right + right, down: this.offset.down + down }),
        cancel: () => shiftBy({ right: 0, down: 0 }),
      }),
    });
    handle.style.touchAction = 'none';
  }

  /** Shows the summary of a month, which `period` names as "202405". */
  showCalendarDbrFrame(period: string): void {
    this.frame.src = suiteAddress('CalendarSummaryServlet', { period, argument: this.argument });
  }
}
