/** "iPhone", "iPad", "Mobile" (Android phone), "Tablet" (Android tablet) or "Other". */
export type DeviceClass = 'iPhone' | 'iPad' | 'Mobile' | 'Tablet' | 'Other';

/** Sheets and theme of the web start; the native start gets them first too. */
export async function chooseTheme(_deviceClass: DeviceClass): Promise<void> {}

/** Sheets of the theme that the native shell names: "Orange", "Red" or the default. */
export async function switchTheme(_themeName: string, _deviceClass: DeviceClass): Promise<void> {}
