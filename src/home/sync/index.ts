/*
 * Puts the sync screen together from independent panels, each of which loads and draws its own
 * content. The screen itself only sets their order and passes its content element to the list of
 * waiting data.
 */
import type { AppScreen } from '../../base/index.ts';
import { WallToWallPanel } from '../../widgets/index.ts';
import { DataModelPanel, DownloadProgressPanel } from './data-model-panel.ts';
import { RefusedFilesPanel } from './refused-files.ts';
import { StrandedPanel } from './stranded-panel.ts';
import { SyncDataPanel, SyncHeader } from './sync-data-panel.ts';
import './sync.css';

/** Screen with the transactions that wait on the device, and the data models that forms need without a network. */
class SyncScreen extends WallToWallPanel {
  override readonly screenKey = 'M_Sync';

  constructor(parent: AppScreen | null) {
    super('Sync', parent);
    this.content.element.classList.add('mainContainerPanel', 'sync-screen');
    const waiting = [
      new SyncHeader(),
      new StrandedPanel(),
      new RefusedFilesPanel(),
      new SyncDataPanel(this.content.element),
    ];
    // What waits on the device comes first; the download's progress and the data models follow
    // below it.
    for (const part of [...waiting, new DownloadProgressPanel(), new DataModelPanel()]) this.addToContent(part);
  }
}

export const openSyncScreen = (parent: AppScreen | null = null): AppScreen => new SyncScreen(parent);
