/**
 * The colours of each theme. Screens draw with them, and have style classes with the theme's name. `second` is a
 * lighter shade. `primary` and `gradient` are darker ones: white text can be read on them, and they can be read on
 * white.
 */
export const themes = {
  blue: { color: '#4285f4', second: '#68beff', primary: '#1a63d6', gradient: '#2f7df0' },
  orange: { color: '#f9a803', second: '#fb9f6e', primary: '#b04f00', gradient: '#c96a00' },
  red: { color: '#f44336', second: '#ff8a80', primary: '#c62828', gradient: '#e53935' },
};
export type ThemeName = keyof typeof themes;

/** Sets the colours that sheets, screens and components read from the page. */
export function setThemeColours(name: ThemeName): void {
  const { color, primary, gradient } = themes[name];
  const { style } = document.documentElement;
  style.setProperty('--themeColor', color);
  style.setProperty('--primary', primary);
  style.setProperty('--primaryGradient', gradient);
}
