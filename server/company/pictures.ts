import { xmlElement } from '../../src/base/index.ts';

/** An SVG of one icon. `path` is drawn on a square of 24 units, as those of `@mdi/js`. */
export const drawPicture = (path: string, colour = '#1a63d6'): string =>
  xmlElement(
    'svg',
    { xmlns: 'http://www.w3.org/2000/svg', viewBox: '0 0 24 24' },
    { xml: xmlElement('path', { fill: colour, d: path }) },
  );
