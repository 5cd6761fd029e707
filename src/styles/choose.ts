import { debugLog, messageOf, VeltoConstants, VeltoGlobal } from '../base/index.ts';
import { planLook, planNamedLook, type DeviceClass, type Look, type StartFacts } from './plan.ts';
import { setSheets, sheets, type SheetName } from './sheets.ts';
import { setThemeColours, themes } from './theme.ts';

function startFacts(deviceClass: DeviceClass): StartFacts {
  const state = VeltoGlobal.getInstance();
  const { deviceOS, deviceType, osVersion } = state;
  const { clientWidth: width, clientHeight: height } = document.documentElement;
  const hosted = state.isHostedMode();
  return { deviceOS, deviceType, osVersion, deviceClass, userAgent: navigator.userAgent, width, height, hosted };
}

const inject = (names: readonly SheetName[]) => Promise.all(names.map((name) => sheets[name].ensureInjected()));

/** The look that was asked for last. */
let latestLook: Look | undefined;

/**
 * Puts a look on the page. Its sheets load side by side; their order in the page is that of the names. Sheets of an
 * earlier theme stay in the page, switched off. A look without a theme has blue words.
 */
async function wear(look: Look): Promise<void> {
  latestLook = look;
  const { sheets: names, theme = 'blue', passesFor } = look;
  // A page in a browser counts as the device whose sheets it has.
  Object.assign(VeltoGlobal.getInstance(), passesFor);
  setThemeColours(theme);
  await inject(['CommonSheet', ...names]);
  // Sheets that come late must not put an earlier theme over a later one.
  if (look !== latestLook) return;
  for (const name of setSheets) sheets[name].isResting = !names.includes(name);
}

/**
 * Puts the sheets and theme of the web start on the page; the native start begins with them, too. Returns the theme's
 * colour if page scripts and components expect to find it in storage.
 */
export async function chooseTheme(deviceClass: DeviceClass): Promise<string | undefined> {
  const look = planLook(startFacts(deviceClass));
  if (look.theme) {
    VeltoConstants.themeName = look.theme;
    VeltoConstants.themeColor = themes[look.theme].color;
    VeltoConstants.secondThemeColor = themes[look.theme].second;
  }
  await wear(look);
  return look.keepsColour ? VeltoConstants.themeColor : undefined;
}

/**
 * Puts the sheets of the theme on the page that the native shell names: "Orange", "Red" or the default. Pages draw in
 * `color`, if given.
 */
export async function switchTheme(themeName: string, deviceClass: DeviceClass, color = ''): Promise<void> {
  if (color) VeltoConstants.themeColor = color;
  try {
    await wear(planNamedLook(themeName, startFacts(deviceClass)));
  } catch (error) {
    debugLog(`Exception while loading enjectedCSS: ${messageOf(error)}`);
  }
}
