/** Shows an alert for code that cannot use widgets. The alert box replaces this function when it has loaded. */
let show = (message: string): void => window.alert(message);

export function plainAlert(message: string): void {
  show(message);
}
export function replacePlainAlert(by: (message: string) => void): void {
  show = by;
}
