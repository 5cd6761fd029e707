import { actAsButton, type ServedPage } from '../../../kit/index.ts';

export interface AccordionSettings {
  /** Class of the elements that hold the sections. */
  container: string;
  /** Tag of the headings. Each one opens the section after it. */
  toggle: string;
  /** Duration of the opening animation, in milliseconds. */
  speed: number;
}

/**
 * Lets a tap on a heading of the suite's page open the section after it. One section is open at a time, none at first.
 */
export function makeAccordion(page: ServedPage, { container, toggle, speed }: AccordionSettings): void {
  const headings = page.findAll<HTMLElement>(`.${CSS.escape(container)} ${toggle}`);
  const open = (chosen: HTMLElement | null) => {
    for (const heading of headings) {
      const section = heading.nextElementSibling as HTMLElement | null;
      heading.ariaExpanded = String(heading === chosen);
      if (section) section.hidden = heading !== chosen;
    }
    if (!matchMedia('(prefers-reduced-motion: reduce)').matches)
      chosen?.nextElementSibling?.animate([{ opacity: 0 }, { opacity: 1 }], speed);
  };
  for (const heading of headings) {
    actAsButton(heading);
    heading.onclick = () => open(heading.ariaExpanded === 'true' ? null : heading);
  }
  open(null);
}
