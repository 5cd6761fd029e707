/*
 * Shows one notice for each left-over server address, with a button that moves its transactions to
 * the current server and then starts a sync. Each 'changed' event makes the panel read the
 * stranded transactions afresh, so a notice goes once its transactions have been taken over.
 */
import { h, Panel, Widget } from '../../kit/index.ts';
import { getHostUrl, tellFailure } from '../../net/index.ts';
import { listStranded, offlineNews, takeOver, type WaitingTransaction } from '../../offline/index.ts';
import { startSync } from './sync-data-panel.ts';

/**
 * Notices about transactions that were saved for a server address which is no longer among the user's connections. The
 * user can send them to the current server.
 */
export class StrandedPanel extends Panel {
  constructor() {
    super(h('div', { class: 'sync-stranded' }));
    this.onDispose(offlineNews.on('changed', () => this.draw()));
    this.draw();
  }

  private draw(): void {
    listStranded().then(
      (stranded) => {
        // Clears only after the read, in one go with the adding, so that draws which overlap
        // cannot double a notice.
        this.clear();
        for (const server of new Set(stranded.map((transaction) => transaction.server)))
          this.add(
            this.createNotice(
              server,
              stranded.filter((transaction) => transaction.server === server),
            ),
          );
      },
      (error) => tellFailure(error),
    );
  }

  private createNotice(server: string, stranded: WaitingTransaction[]): Widget {
    const count = stranded.length === 1 ? '1 transaction was' : `${stranded.length} transactions were`;
    const send = async () => {
      // Must finish first, so that the sync already finds the transactions under the current
      // server.
      await takeOver(stranded);
      await startSync();
    };
    return new Widget(
      h(
        'section',
        { role: 'alert' },
        h('p', {}, `${count} saved for ${server}, where none of your connections leads any more.`),
        h(
          'button',
          { type: 'button', onclick: () => send().catch((error) => tellFailure(error)) },
          `Send to ${new URL(getHostUrl(), document.baseURI).host}`,
        ),
      ),
    );
  }
}
