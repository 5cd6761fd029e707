import { h } from '../../../kit/index.ts';
import { suiteAddress } from '../../../net/index.ts';
import type { SuitePage } from './page.ts';

/** The initials of a name: "ML" for "Maya Lindqvist" or "maya_lindqvist". */
export function getInitialLetters(text: string): string {
  const [first = '', second = ''] = text
    .toUpperCase()
    .split(/[\s_:-]+/)
    .filter(Boolean);
  return first.charAt(0) + second.charAt(0);
}

/** Shows a person's picture in the place of an element, and his initials where there is none. */
export function drawInitials(place: HTMLElement, name: string, address: string): void {
  const initials = h('span', { id: place.id, class: 'survey-initials', 'aria-hidden': true }, getInitialLetters(name));
  const picture = h('img', { id: place.id, class: 'survey-person', alt: '', src: address });
  picture.addEventListener('error', () => picture.replaceWith(initials));
  place.replaceWith(picture);
}

/** Functions by which a summary's page shows its people. */
export function createPictureFunctions(page: SuitePage) {
  const addressOf = (value: string) =>
    suiteAddress('CustomMenuImageServlet', { fldValue: value, object: 'survey_summary', objName: 'survey_summary' });
  const userPicture = (code: string) => suiteAddress(`resource/images/users/${encodeURIComponent(code)}.png`);
  const show = (id: string, name: string, address: string) => {
    const image = page.find<HTMLElement>(id);
    if (!image) return;
    image.hidden = false;
    drawInitials(image, name, address);
  };
  const owner = (domId: string | number) => `Detail1.${domId}.owner_img`;
  const assessee = (domId: string | number) => `Detail1.${domId}.assessee_img`;
  let shownOwner = '';
  return {
    getOwnerImage: (name: string, domId: string) => show(owner(domId), name, userPicture(name)),
    getAssesseeImage: (name: string, domId: string) => show(assessee(domId), name, userPicture(name)),
    setAlternateOwnerImage(name: string, domId: string) {
      const told = page.find(`Detail1.${domId}.emp_code__assign_name`)?.value;
      const shown = told && told !== 'null' ? told : name;
      show(owner(domId), shown, addressOf(shown));
    },
    setAlternateAssesseeImage: (name: string, domId: string) => show(assessee(domId), name, addressOf(name)),
    setImage: (image: HTMLElement, value: string) => drawInitials(image, value, addressOf(value)),
    /** Updates the owner's picture when another owner is entered. */
    checkOwnerImage({ value }: HTMLInputElement, id: string) {
      const image = page.find<HTMLElement>(owner(1));
      if (!value && image) image.hidden = true;
      if (!value || value.toLowerCase() === shownOwner.toLowerCase()) return;
      shownOwner = value;
      show(id, value, userPicture(page.find('Detail1.1.emp_code__assign')?.value ?? value));
    },
  };
}
