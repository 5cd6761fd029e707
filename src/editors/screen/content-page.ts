/*
 * Shows an empty panel until the form's content has loaded, and lets its check always pass.
 */
import { h, Panel } from '../../kit/index.ts';
import { tellFailure } from '../../net/index.ts';
import type { FormContent } from '../../objects/index.ts';
import type { FormPage } from '../interfaces/index.ts';

/** The page of a form whose content another feature draws (`registerFormContent`). */
export class ContentPage extends Panel implements FormPage {
  constructor(content: FormContent) {
    super(h('div'));
    // If the page is disposed before loading ends, nothing is created; the failure handler covers
    // only the load, not `create`.
    content.load().then((create) => this.disposed || this.add(create()), tellFailure);
  }

  focusFirst(): void {
    this.element.querySelector('input')?.focus();
  }
  check(): boolean {
    return true;
  }
}
