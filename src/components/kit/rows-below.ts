import { afterNextRender, DestroyRef, Directive, ElementRef, inject, signal } from '@angular/core';

/** Gives a scrolled element the class "qv-rows-below" while some of its rows lie below the ones in sight. */
@Directive({
  selector: '[qvRowsBelow]',
  host: { '(scroll)': 'update()', '[class.qv-rows-below]': 'hasRowsBelow()' },
})
export class RowsBelowDirective {
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  protected readonly hasRowsBelow = signal(false);

  constructor() {
    const destroyed = inject(DestroyRef);
    afterNextRender(() => {
      const watch = new ResizeObserver(() => this.update());
      for (const part of [this.element, ...this.element.children]) watch.observe(part);
      destroyed.onDestroy(() => watch.disconnect());
    });
  }

  protected update(): void {
    const { clientHeight, scrollHeight, scrollTop } = this.element;
    this.hasRowsBelow.set(scrollHeight - clientHeight - scrollTop > 1);
  }
}
