// The trials' pages find, press and read the app's controls by these functions, as a user does.

const isAtHand = (button: HTMLElement) => !button.closest('[inert]') && button.checkVisibility();

export const findButton = (name: string): HTMLButtonElement | undefined =>
  [...document.querySelectorAll('button')].find(
    (button) => (button.ariaLabel ?? button.textContent.trim()) === name && isAtHand(button),
  );

/**
 * Waits until `find` finds something on the screen. `answerQuestion` gets each dialog that the app shows meanwhile. If
 * it does not answer the dialog, the trial ends.
 */
export async function until<Found>(
  what: string,
  find: () => Found | null | undefined | false,
  answerQuestion: (question: HTMLDialogElement) => unknown = () => false,
): Promise<Found> {
  for (let tries = 0; tries < 3000; tries++) {
    const found = find();
    if (found) return found;
    const question = document.querySelector<HTMLDialogElement>(
      'dialog:modal:not(.contentPluginPopup, .attachPopupWindow)',
    );
    if (question && !answerQuestion(question))
      throw new Error(`A message in the way of ${what}: ${question.textContent}`);
    // Once in a while, as a user would.
    if (tries % 50 === 49) findButton('Try again')?.click();
    await new Promise((resolve) => setTimeout(resolve, 5));
  }
  throw new Error(`${what} did not come: ${document.body.innerText.slice(0, 300)}`);
}

/** Types a value into an input, and leaves it. */
export function typeInto(input: HTMLInputElement | HTMLSelectElement, value: string): void {
  input.focus();
  input.value = value;
  for (const event of ['input', 'change']) input.dispatchEvent(new Event(event, { bubbles: true }));
}
