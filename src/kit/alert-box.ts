import { isDestructive } from '../base/index.ts';
import { keepFingersOff } from './double-tap.ts';
import { h } from './elements.ts';
import './kit.css';
import { popupNews } from './popup.ts';

/** The app's alerts and questions. One dialog is open at a time, the others wait for their turn. */
export class VeltoAlertBox {
  private static instance: VeltoAlertBox | undefined;
  static getInstance(): VeltoAlertBox {
    return (this.instance ??= new VeltoAlertBox());
  }

  /** Functions that open the current dialog and the waiting ones, in their order. */
  private readonly queue: (() => void)[] = [];

  async showAlert(message: string, title = ''): Promise<void> {
    await this.ask(message, title, ['OK']);
  }

  /** Asks a question. True if the user presses the button `yes`. */
  async showConfirm(message: string, title = '', yes = 'OK', no = 'Cancel'): Promise<boolean> {
    return (await this.ask(message, title, [no, yes])) === yes;
  }

  /** Resolves when the user has answered every dialog that is open or waiting now. */
  whenAnswered(): Promise<void> {
    return new Promise((resolve) => {
      const pass = () => {
        resolve();
        this.openNext();
      };
      if (this.queue.push(pass) === 1) pass();
    });
  }

  private openNext(): void {
    this.queue.shift();
    // Style sheets find an open dialog by this class, because `:has()` would slow down every change of the page.
    document.documentElement.classList.toggle('asking', this.queue.length > 0);
    this.queue[0]?.();
  }

  private ask(message: string, title: string, answers: string[]): Promise<string> {
    return new Promise((resolve) => {
      const open = () => {
        const destroys = (answer: string) => answers.length > 1 && isDestructive(answer, `${title} ${message}`);
        // Enter ends each field, so that one press too many must not delete anything.
        const first = answers.findLast((answer) => !destroys(answer)) ?? answers.at(-1);
        const dialog = h(
          'dialog',
          { id: 'customAlertBox', 'aria-label': title || 'Message', 'aria-describedby': 'alertMessage' },
          ...(title ? [h('h2', { class: 'alertTitle' }, title)] : []),
          h('p', { id: 'alertMessage' }, message),
          h(
            'div',
            { class: 'alert-answers' },
            ...answers.map((answer) =>
              h(
                'button',
                {
                  type: 'button',
                  class: destroys(answer) && 'destroys',
                  autofocus: answer === first,
                  onclick: () => dialog.close(answer),
                },
                answer,
              ),
            ),
          ),
        );
        const bringToFront = () => {
          dialog.remove();
          dialog.open = false;
          document.body.append(dialog);
          dialog.showModal();
        };
        // The alert stays in front of popups that open meanwhile.
        const stop = popupNews.on('show', bringToFront);
        dialog.addEventListener('close', () => {
          stop();
          dialog.remove();
          resolve(dialog.returnValue);
          this.openNext();
        });
        document.documentElement.classList.add('asking');
        bringToFront();
        // The second tap of a double tap on the page must not press a button of the new dialog.
        keepFingersOff([...dialog.querySelectorAll('button')]);
      };
      if (this.queue.push(open) === 1) open();
    });
  }
}
