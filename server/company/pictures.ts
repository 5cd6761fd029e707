import { xmlElement } from '../../src/base/index.ts';

/** A picture of the suite, from a path on a square of 24. */
export const drawPicture = (path: string, colour = '#1a63d6'): string =>
  xmlElement(
    'svg',
    { xmlns: 'http://www.w3.org/2000/svg', viewBox: '0 0 24 24' },
    { xml: xmlElement('path', { fill: colour, d: path }) },
  );
