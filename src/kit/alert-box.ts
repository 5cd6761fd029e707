import { h } from './elements.ts';
import './kit.css';

/** The one alert and confirm dialog. Dialogs asked for while one is open wait; every caller gets his own answer. */
export class VeltoAlertBox {
  private static instance: VeltoAlertBox | undefined;
  static getInstance(): VeltoAlertBox {
    return (this.instance ??= new VeltoAlertBox());
  }

  /** The dialog that shows, and those that wait for it. */
  private readonly queue: (() => void)[] = [];

  async showAlert(message: string, title = ''): Promise<void> {
    await this.ask(message, title, ['OK']);
  }

  async showConfirm(message: string, title = ''): Promise<boolean> {
    return (await this.ask(message, title, ['Cancel', 'OK'])) === 'OK';
  }

  private ask(message: string, title: string, answers: string[]): Promise<string> {
    return new Promise((resolve) => {
      const open = () => {
        const dialog = h(
          'dialog',
          { id: 'customAlertBox', 'aria-label': title || 'Message' },
          ...(title ? [h('h2', { class: 'alertTitle' }, title)] : []),
          h('p', {}, message),
          h(
            'div',
            { class: 'alert-answers' },
            ...answers.map((answer) =>
              h('button', { type: 'button', autofocus: answer === 'OK', onclick: () => dialog.close(answer) }, answer),
            ),
          ),
        );
        dialog.addEventListener('close', () => {
          dialog.remove();
          resolve(dialog.returnValue);
          this.queue.shift();
          this.queue[0]?.();
        });
        document.body.append(dialog);
        // In the browser's top layer it stands over everything else.
        dialog.showModal();
      };
      if (this.queue.push(open) === 1) open();
    });
  }
}
