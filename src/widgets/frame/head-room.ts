import { messageOf, writeLog } from '../../base/index.ts';

/** Slides a header away while its scroller goes down, and back as soon as it goes up. */
export class HeadRoom {
  private last = 0;

  constructor(
    private readonly scroller: Element | Window,
    private readonly header: Element,
    private readonly tolerance: number,
    private readonly offset: number,
  ) {
    header.classList.add('animated');
    scroller.addEventListener('scroll', this.follow, { passive: true });
    header.addEventListener('focusin', this.pin);
  }

  end(): void {
    this.scroller.removeEventListener('scroll', this.follow);
    this.header.removeEventListener('focusin', this.pin);
  }

  private readonly pin = () => this.slide(false);

  private readonly follow = () => {
    const top = Math.max(0, this.scroller instanceof Window ? this.scroller.scrollY : this.scroller.scrollTop);
    if (Math.abs(top - this.last) <= this.tolerance) return;
    this.slide(top > this.last && top > this.offset);
    this.last = top;
  };

  private slide(up: boolean): void {
    // A header that has never left its place needs no motion to come back.
    if (!up && !this.header.classList.contains('slideUp')) return;
    this.header.classList.toggle('slideUp', up);
    this.header.classList.toggle('slideDown', !up);
  }
}

/** For a header that follows the scrolling of an element and of the window. End both when the header goes. */
export function applyHeadRoomEffect(
  scrollerId: string,
  headerId: string,
  tolerance: number,
  offset: number,
): HeadRoom[] {
  try {
    const [scroller, header] = [scrollerId, headerId].map((id) => {
      const element = document.getElementById(id);
      if (!element) throw new Error(`no element ${id}`);
      return element;
    });
    return [scroller!, window].map((part) => new HeadRoom(part, header!, tolerance, offset));
  } catch (error) {
    writeLog(`Exception In applyHeadRoomEffect : ${messageOf(error)}`);
    return [];
  }
}
