import type { ShowSummary } from '../core/session.ts';
import { SummaryPage } from './summary-page.ts';

/** Covers the editor after a save: the saved transaction and what can be done with it. */
export const showSummary: ShowSummary = (screen, saved) => {
  screen.add(new SummaryPage(screen, saved)).show();
};
