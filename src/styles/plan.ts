import type { DeviceOS, DeviceType, OSVersion } from '../base/index.ts';
import type { SheetName } from './sheets.ts';
import type { ThemeName } from './theme.ts';

/** "iPhone", "iPad", "Mobile" (Android phone), "Tablet" (Android tablet) or "Other". */
export type DeviceClass = 'iPhone' | 'iPad' | 'Mobile' | 'Tablet' | 'Other';

export interface StartFacts {
  deviceOS: DeviceOS;
  deviceType: DeviceType;
  osVersion: OSVersion;
  deviceClass: DeviceClass;
  userAgent: string;
  /** Size of the page in pixels. */
  width: number;
  height: number;
  hosted: boolean;
}

export interface Look {
  sheets: SheetName[];
  /** Colours that belong to the sheets. */
  theme?: ThemeName;
  /** Whether the theme's colour is stored for page scripts and components. */
  keepsColour?: boolean;
  /** Device system that a browser page claims to have from now on. */
  passesFor?: { deviceOS: DeviceOS; osVersion?: OSVersion };
}

/** Sets for iPhones and iPads: A is orange, B is blue. */
type IosSet = 'IosSheetA' | 'IosSheetB' | 'RedIosSheet';

function iosSheets(set: IosSet, deviceClass: DeviceClass): SheetName[] {
  if (deviceClass === 'iPad') return [set, `${set}.tablet`];
  return deviceClass === 'iPhone' ? [set, `${set}.phone`] : [set];
}

/** A browser page by its device class; a low page has no room for the full bars. */
function browserLook({ deviceClass, width, height, hosted }: StartFacts): Look {
  const low = height <= 350;
  switch (deviceClass) {
    case 'iPhone':
    case 'iPad':
      return {
        sheets: low ? ['IosSheetB'] : iosSheets('IosSheetB', deviceClass),
        theme: 'blue',
        keepsColour: true,
        passesFor: { deviceOS: 'iOS', osVersion: 'iOS6to9' },
      };
    case 'Mobile':
    case 'Tablet':
      return {
        sheets: [
          low ? 'AndroidSheet.smallScreen' : 'AndroidSheet',
          deviceClass === 'Tablet' ? 'AndroidSheet.tablet' : 'AndroidSheet.phone',
        ],
        theme: 'blue',
        keepsColour: true,
        passesFor: { deviceOS: 'Android' },
      };
    case 'Other':
      if (low && !(hosted && width < 300)) return { sheets: ['DesktopSheet'] };
      return { sheets: ['OrangeSheet'], theme: 'orange' };
  }
}

/** Returns the look of a page for which no theme was named. The native start has an iOS set of its own. */
export function planLook(facts: StartFacts, iosSet: IosSet = 'IosSheetB'): Look {
  if (facts.deviceOS === 'iOS') {
    const theme = iosSet === 'IosSheetA' ? 'orange' : 'blue';
    return { sheets: iosSheets(iosSet, facts.deviceClass), theme, keepsColour: true };
  }
  if (facts.deviceOS === 'Android') {
    const sheets: SheetName[] = ['AndroidSheet'];
    if (facts.deviceType === 'Tablet') sheets.push('AndroidSheet.tablet');
    else if (/^Android[3-6]$/.test(facts.osVersion)) sheets.push('AndroidSheet.phone');
    return { sheets, theme: 'blue', keepsColour: true };
  }
  // Zetakey is a browser for very small screens.
  if (facts.userAgent.includes('Zetakey')) return { sheets: ['OrangeSheet'], theme: 'orange', keepsColour: true };
  return browserLook(facts);
}

/** The look that the native shell names: "Orange", "Red", or any other name for the default. */
export function planNamedLook(themeName: string, facts: StartFacts): Look {
  if (themeName !== 'Orange' && themeName !== 'Red') return planLook(facts, 'IosSheetA');
  if (facts.deviceOS === 'iOS') return { sheets: iosSheets('RedIosSheet', facts.deviceClass), theme: 'red' };
  const set = `${themeName}Sheet` as const;
  return {
    sheets: facts.deviceOS === 'Android' ? [set, `${set}.android`] : [set],
    theme: themeName === 'Red' ? 'red' : 'orange',
  };
}
