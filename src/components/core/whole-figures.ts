import { afterNextRender, Directive, ElementRef, inject } from '@angular/core';
import { keepFiguresWhole } from '../../media/index.ts';

/** Hides figures of a table that an edge of its box cuts. */
@Directive({ selector: '.fades-sideways' })
export class WholeFiguresDirective {
  constructor() {
    const box = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    afterNextRender(() => keepFiguresWhole(box));
  }
}
