/*
 * Draws a string of markup into its host element as the nodes that the loaded purifier returns, or
 * `wordsOf` when loading fails.
 */
import { Directive, effect, ElementRef, inject, input } from '@angular/core';
import { loadPurifier, wordsOf } from '../../base/index.ts';

/** Shows sanitised markup of the suite: `<div [qvMarkup]="row.NOTE_HTML"></div>` */
@Directive({ selector: '[qvMarkup]', host: { class: 'served-markup' } })
export class MarkupDirective {
  readonly qvMarkup = input.required<string>();

  constructor() {
    const element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    effect((onCleanup) => {
      const markup = this.qvMarkup();
      // Cleared when the markup changes or the directive ends, so a late load cannot draw outdated
      // content.
      let isCurrent = true;
      onCleanup(() => (isCurrent = false));
      void loadPurifier()
        .catch(() => wordsOf)
        .then((purify) => isCurrent && element.replaceChildren(purify(markup)));
    });
  }
}
