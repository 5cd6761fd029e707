import { debugLog, exportToWindow, messageOf } from '../../base/index.ts';

const act =
  (run: (button: HTMLButtonElement, style: string) => void) =>
  (title: string, style = ''): void => {
    const buttons = document.querySelectorAll<HTMLButtonElement>('#summaryActionPanel > button');
    const button = [...buttons].find(({ id }) => id === title.trim());
    if (button) run(button, style);
  };

/** Functions by which the object's script changes a button of the summary. They find it by its title. */
const buttonFunctions = {
  enableSummaryButton: act((button) => (button.disabled = false)),
  disableSummaryButton: act((button) => (button.disabled = true)),
  visibleSummaryButton: act((button) => (button.hidden = false)),
  inVisibleSummaryButton: act((button) => (button.hidden = true)),
  styleSummaryButton: act((button, style) => (button.style.cssText = style)),
};

/** Lets the object's own script see each button of the summary, with what was saved. */
export function exportSummaryButtons(titles: string[], dataXml: string): void {
  exportToWindow(buttonFunctions);
  for (const title of titles)
    try {
      (window as unknown as { onPageLoad(title: string, dataXml: string): void }).onPageLoad(title, dataXml);
    } catch (error) {
      debugLog(`Exception in native exportSummaryButton: ${messageOf(error)}`);
    }
}
