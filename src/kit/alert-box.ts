import { h } from './elements.ts';

/** The one alert and confirm dialog. */
export class VeltoAlertBox {
  private static instance: VeltoAlertBox | undefined;
  static getInstance(): VeltoAlertBox {
    return (this.instance ??= new VeltoAlertBox());
  }

  async showAlert(message: string, title = ''): Promise<void> {
    await this.ask(message, title, ['OK']);
  }

  async showConfirm(message: string, title = ''): Promise<boolean> {
    return (await this.ask(message, title, ['OK', 'Cancel'])) === 'OK';
  }

  private ask(message: string, title: string, answers: string[]): Promise<string> {
    return new Promise((resolve) => {
      const dialog = h('dialog', { 'aria-label': title || 'Message' }, h('p', {}, message));
      for (const answer of answers) dialog.append(h('button', { onclick: () => dialog.close(answer) }, answer));
      dialog.addEventListener('close', () => {
        dialog.remove();
        resolve(dialog.returnValue);
      });
      document.body.append(dialog);
      dialog.showModal();
    });
  }
}
