import { h, Widget } from '../../kit/index.ts';
import { inbox } from './inbox.ts';

/** Badge with the number of entries in the inbox, for the buttons that open it. */
export class InboxCount extends Widget<HTMLSpanElement> {
  private readonly inbox = inbox();

  constructor() {
    super(h('span', { class: 'count-badge', hidden: true }));
    this.onDispose(this.inbox.answer.events.on('change', () => this.draw()));
    this.draw();
  }

  refresh(): Promise<void> {
    return this.inbox.answer.reload();
  }

  private draw(): void {
    const { length } = this.inbox.entries;
    this.element.hidden = !length;
    this.element.textContent = length ? String(length) : '';
    this.element.title = `${length} waiting`;
  }
}
