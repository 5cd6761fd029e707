import { VeltoConstants } from '../../base/index.ts';
import type { EditorScreen } from '../interfaces/index.ts';

/** Whether the object's wizard records a batch in manufacturing. The start page lists the objects of such wizards. */
export const isBatchRecord = (objName: string): boolean =>
  VeltoConstants.bmrObjName.split(',').some((name) => name.trim() === objName.trim());

const tokenOf = (formNo: number) => `formNo[${formNo}]`;

/**
 * Gives each form of a manufacturing wizard an entry in the browser's history, so that the browser's Back leads from
 * form to form, and only then out of the wizard.
 */
export class FormHistory {
  /** Forms that have an entry in the history, the one at hand last. */
  private readonly forms: number[] = [];
  /** Number of `popstate` events still to come that the wizard has caused itself. */
  private ownStepsBack = 0;

  constructor(
    private readonly screen: EditorScreen,
    private readonly goToPrevious: () => Promise<unknown>,
    /** Leaves the wizard, if the user agrees. */
    private readonly leave: () => Promise<unknown>,
  ) {
    window.addEventListener('popstate', this);
  }

  /** Updates the browser's history after another page of the wizard has opened. */
  follow(): void {
    const { isAtMainForm, current } = this.screen.transaction.pages;
    const position = this.forms.indexOf(current.formNo);
    if (!isAtMainForm || (position === this.forms.length - 1 && position >= 0)) return;
    if (position >= 0) this.stepBack(this.forms.length - 1 - position);
    else {
      // To leave the wizard, the browser needs an entry of the app below those of the wizard.
      if (!history.state) history.pushState({ app: 'open' }, '');
      this.forms.push(current.formNo);
      history.pushState({ form: tokenOf(current.formNo) }, '');
    }
  }

  private stepBack(count: number): void {
    this.forms.length -= count;
    this.ownStepsBack++;
    history.go(-count);
  }

  handleEvent(): void {
    if (this.ownStepsBack) return void this.ownStepsBack--;
    const { form } = (history.state ?? {}) as { form?: string };
    // Signing in and out causes the same event, but leaves the form as it is.
    if (!this.forms.length || form === tokenOf(this.forms.at(-1)!)) return;
    this.forms.pop();
    // Another screen lies over the wizard.
    if (!this.screen.element.isConnected) return;
    void (this.forms.length ? this.goToPrevious() : this.leave()).then(() => {
      // If the user stays on the form, it gets its history entry back.
      if (!this.screen.disposed && this.screen.transaction.pages.current.formNo !== this.forms.at(-1)) this.follow();
    });
  }

  end(): void {
    window.removeEventListener('popstate', this);
    if (this.forms.length) history.go(-this.forms.length);
  }
}
