import { h, Panel, Widget } from '../../kit/index.ts';
import { getHostUrl, tellFailure } from '../../net/index.ts';
import { listStranded, offlineNews, takeOver, type KeptTransaction } from '../../offline/index.ts';
import { startSync } from './sync-data-panel.ts';

/** Transactions saved for a server address that no connection has any more. They can be sent to the current server. */
export class StrandedPanel extends Panel {
  constructor() {
    super(h('div', { class: 'sync-stranded' }));
    this.onDispose(offlineNews.on('kept', () => this.draw()));
    this.draw();
  }

  private draw(): void {
    listStranded().then(
      (stranded) => {
        this.clear();
        for (const server of new Set(stranded.map((kept) => kept.server)))
          this.add(
            this.createNotice(
              server,
              stranded.filter((kept) => kept.server === server),
            ),
          );
      },
      (error) => tellFailure(error),
    );
  }

  private createNotice(server: string, stranded: KeptTransaction[]): Widget {
    const count = stranded.length === 1 ? '1 transaction was' : `${stranded.length} transactions were`;
    const send = async () => {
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
