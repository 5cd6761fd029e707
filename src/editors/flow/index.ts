import type { EditorScreen } from '../interfaces/index.ts';
import type { SavedTransaction } from '../transaction/index.ts';
import { SummaryPage } from './summary-page.ts';

export { RunningPage } from './running-page.ts';

/** Covers the editor after a save: the saved transaction and what can be done with it. */
export function showSummary(screen: EditorScreen, saved: SavedTransaction): void {
  screen.add(new SummaryPage(screen, saved)).show();
}
