/** The one alert that code below the widgets can reach; the alert box takes its place once it is loaded. */
let show = (message: string): void => window.alert(message);

export function plainAlert(message: string): void {
  show(message);
}
export function replacePlainAlert(by: (message: string) => void): void {
  show = by;
}
