import greeting from './files/store-visit-1.mp4?inline';
import offer from './files/store-visit-2.mp4?inline';

/** Returns the content of a film from its data URL. */
const filmOf = (dataUrl: string) => (): Uint8Array<ArrayBuffer> =>
  Uint8Array.from(atob(dataUrl.slice(dataUrl.indexOf(',') + 1)), (byte) => byte.charCodeAt(0));

/** Files of the sample courses. */
export const courseFiles = [
  { id: 'CV101', name: 'at-the-shelf.mp4', content: filmOf(greeting) },
  { id: 'CV102', name: 'the-offer.mp4', content: filmOf(offer) },
];
