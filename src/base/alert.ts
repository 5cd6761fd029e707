/** Shows an alert for code that cannot use widgets. The alert box replaces this function when it has loaded. */
let show = (message: string): void => window.alert(message);

export function plainAlert(message: string): void {
  show(message);
}
export function replacePlainAlert(by: (message: string) => void): void {
  show = by;
}

/** Words for a loss. Some messages of the suite write "loose" for "lose". */
const destroying = /\b(?:clear|delete|discard|lose|loose|remove)\b/i;

/**
 * True if an answer to a question destroys something. The word on its button tells it. "OK" and "YES" agree to what the
 * question says.
 */
export const isDestructive = (answer: string, question: string): boolean =>
  destroying.test(/^(?:ok|yes)$/i.test(answer) ? question : answer);
