import { VeltoConstants } from '../../base/index.ts';
import type { EditorScreen } from '../faces/index.ts';

/** Whether an object's wizard is the one of manufacturing, as the start page lists them. */
export const isBatchRecord = (objName: string): boolean =>
  VeltoConstants.bmrObjName.split(',').some((name) => name.trim() === objName.trim());

const tokenOf = (formNo: number) => `formNo[${formNo}]`;

/** In the manufacturing wizard the browser's way back leads from form to form, and only then out of the wizard. */
export class FormHistory {
  /** Forms that lie on the way back, the one at hand last. */
  private readonly way: number[] = [];
  /** Number of steps back that the wizard has made itself and that the browser has not reported yet. */
  private own = 0;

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
    const { isAtMainForm, place } = this.screen.transaction.way;
    const known = this.way.indexOf(place.formNo);
    if (!isAtMainForm || (known === this.way.length - 1 && known >= 0)) return;
    if (known >= 0) this.stepBack(this.way.length - 1 - known);
    else {
      // The way out of the wizard needs an entry of the app below the wizard's own.
      if (!history.state) history.pushState({ app: 'open' }, '');
      this.way.push(place.formNo);
      history.pushState({ form: tokenOf(place.formNo) }, '');
    }
  }

  private stepBack(count: number): void {
    this.way.length -= count;
    this.own++;
    history.go(-count);
  }

  handleEvent(): void {
    if (this.own) return void this.own--;
    const { form } = (history.state ?? {}) as { form?: string };
    // Signing in and out causes the same event, but leaves the form as it is.
    if (!this.way.length || form === tokenOf(this.way.at(-1)!)) return;
    this.way.pop();
    // Another screen lies over the wizard.
    if (!this.screen.element.isConnected) return;
    void (this.way.length ? this.goToPrevious() : this.leave()).then(() => {
      // If the user stays on the form, it gets its history entry back.
      if (!this.screen.disposed && this.screen.transaction.way.place.formNo !== this.way.at(-1)) this.follow();
    });
  }

  end(): void {
    window.removeEventListener('popstate', this);
    if (this.way.length) history.go(-this.way.length);
  }
}
