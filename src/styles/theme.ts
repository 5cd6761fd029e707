/**
 * Screens name style classes after a theme's name and colour parts of themselves with its colours.
 * `primary` and `gradient` are shades of them that white text and white paper can both be read with.
 */
export const themes = {
  blue: { color: '#4285f4', second: '#68beff', primary: '#1a63d6', gradient: '#2f7df0' },
  orange: { color: '#f9a803', second: '#fb9f6e', primary: '#b04f00', gradient: '#c96a00' },
  red: { color: '#f44336', second: '#ff8a80', primary: '#c62828', gradient: '#e53935' },
};
export type ThemeName = keyof typeof themes;

/** The colours that sheets, screens and components read from the page. */
export function setThemeColours(name: ThemeName): void {
  const { color, primary, gradient } = themes[name];
  const { style } = document.documentElement;
  style.setProperty('--themeColor', color);
  style.setProperty('--primary', primary);
  style.setProperty('--primaryGradient', gradient);
}
