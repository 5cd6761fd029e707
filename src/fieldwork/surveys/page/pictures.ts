import { h } from '../../../kit/index.ts';
import { suiteAddress } from '../../../net/index.ts';
import type { SurveyPage } from './page.ts';

/** The initials of a name: "ML" for "Maya Lindqvist" or "maya_lindqvist". */
export function getInitialLetters(text: string): string {
  const [first = '', second = ''] = text
    .toUpperCase()
    .split(/[\s_:-]+/)
    .filter(Boolean);
  return first.charAt(0) + second.charAt(0);
}

/** Replaces an element by a person's picture, or by his initials if he has none. */
export function drawInitials(element: HTMLElement, name: string, address: string): void {
  const initials = h(
    'span',
    { id: element.id, class: 'survey-initials', 'aria-hidden': true },
    getInitialLetters(name),
  );
  const picture = h('img', { id: element.id, class: 'survey-person', alt: '', src: address });
  picture.addEventListener('error', () => picture.replaceWith(initials));
  element.replaceWith(picture);
}

/** Functions by which a summary's page shows its people. */
export function createPictureFunctions(page: SurveyPage) {
  // "Alternate" pictures are those that the suite keeps for the summary. The others are the users' own pictures.
  const addressOf = (value: string) =>
    suiteAddress('CustomMenuImageServlet', { fldValue: value, object: 'survey_summary', objName: 'survey_summary' });
  const userPicture = (code: string) => suiteAddress(`resource/images/users/${encodeURIComponent(code)}.png`);
  const show = (id: string, name: string, address: string) => {
    const image = page.find<HTMLElement>(id);
    if (!image) return;
    image.hidden = false;
    drawInitials(image, name, address);
  };
  const ownerImageId = (domId: string | number) => `Detail1.${domId}.owner_img`;
  const assesseeImageId = (domId: string | number) => `Detail1.${domId}.assessee_img`;
  let shownOwner = '';
  return {
    getOwnerImage: (name: string, domId: string) => show(ownerImageId(domId), name, userPicture(name)),
    getAssesseeImage: (name: string, domId: string) => show(assesseeImageId(domId), name, userPicture(name)),
    setAlternateOwnerImage(name: string, domId: string) {
      const assignedName = page.find(`Detail1.${domId}.emp_code__assign_name`)?.value;
      const ownerName = assignedName && assignedName !== 'null' ? assignedName : name;
      show(ownerImageId(domId), ownerName, addressOf(ownerName));
    },
    setAlternateAssesseeImage: (name: string, domId: string) => show(assesseeImageId(domId), name, addressOf(name)),
    setCachedImage(_: string, label: string, imageId: string, address: string) {
      const image = page.find<HTMLElement>(imageId);
      if (image) drawInitials(image, label, suiteAddress(address));
    },
    setImage: (image: HTMLElement, value: string) => drawInitials(image, value, addressOf(value)),
    /** Updates the owner's picture when another owner is entered. */
    checkOwnerImage({ value }: HTMLInputElement, id: string) {
      const image = page.find<HTMLElement>(ownerImageId(1));
      if (!value && image) image.hidden = true;
      if (!value || value.toLowerCase() === shownOwner.toLowerCase()) return;
      shownOwner = value;
      show(id, value, userPicture(page.find('Detail1.1.emp_code__assign')?.value ?? value));
    },
  };
}
