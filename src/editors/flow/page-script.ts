import { debugLog, exportToWindow, messageOf } from '../../base/index.ts';

/** Creates a function that changes the summary's button with a given title. */
const changeButton =
  (run: (button: HTMLButtonElement, style: string) => void) =>
  (title: string, style = ''): void => {
    const buttons = document.querySelectorAll<HTMLButtonElement>('#summaryActionPanel > button');
    const button = [...buttons].find(({ id }) => id === title.trim());
    if (button) run(button, style);
  };

/** Functions by which the object's script changes buttons of the summary. */
const buttonFunctions = {
  enableSummaryButton: changeButton((button) => (button.disabled = false)),
  disableSummaryButton: changeButton((button) => (button.disabled = true)),
  visibleSummaryButton: changeButton((button) => (button.hidden = false)),
  inVisibleSummaryButton: changeButton((button) => (button.hidden = true)),
  styleSummaryButton: changeButton((button, style) => (button.style.cssText = style)),
};

/** Calls the object's script for each button of the summary, with the saved transaction, so that it can change them. */
export function exportSummaryButtons(titles: string[], dataXml: string): void {
  exportToWindow(buttonFunctions);
  for (const title of titles)
    try {
      (window as unknown as { onPageLoad(title: string, dataXml: string): void }).onPageLoad(title, dataXml);
    } catch (error) {
      debugLog(`Exception in native exportSummaryButton: ${messageOf(error)}`);
    }
}
