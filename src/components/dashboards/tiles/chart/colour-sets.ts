import { rgbOf } from '../../engine/colours.ts';

/** A colour as style sheets write it, or its red, green and blue. */
export type Colour = string | readonly number[];

export const rgba = (colour: Colour, opacity: number): string =>
  `rgba(${(typeof colour === 'string' ? rgbOf(colour) : colour).join()},${opacity})`;

/** Properties of a data set that the chart library reads its colours from. */
export interface ColourSet {
  backgroundColor?: string | string[];
  borderColor?: string | string[];
  borderWidth?: number;
  pointBackgroundColor?: string | string[];
  pointBorderColor?: string | string[];
  pointHoverBackgroundColor?: string | string[];
  pointHoverBorderColor?: string | string[];
}

/** Colours for the slices of a pie, or for any chart whose data set has a list of colours. */
export function formatPieColors(
  colours: readonly Colour[],
  opacity: number,
  borderWidth = 0,
  borderColor = '#fff',
): ColourSet {
  const full = colours.map((colour) => rgba(colour, 1));
  return {
    backgroundColor: colours.map((colour) => rgba(colour, opacity)),
    borderColor: colours.map(() => borderColor),
    borderWidth,
    pointBackgroundColor: full,
    pointHoverBackgroundColor: full,
    pointHoverBorderColor: full,
    pointBorderColor: colours.map(() => '#fff'),
  };
}
