import { messageOf, writeLog } from '../../base/index.ts';

/**
 * Slides a header away while the user scrolls down, and back as soon as he scrolls up. Movements of up to `tolerance`
 * pixels are ignored, and the header stays while the scroller is less than `offset` pixels from its top.
 */
export class HeadRoom {
  private lastTop = 0;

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
    if (Math.abs(top - this.lastTop) <= this.tolerance) return;
    this.slide(top > this.lastTop && top > this.offset);
    this.lastTop = top;
  };

  private slide(up: boolean): void {
    // A header that has never left its place needs no motion to come back.
    if (!up && !this.header.classList.contains('slideUp')) return;
    this.header.classList.toggle('slideUp', up);
    this.header.classList.toggle('slideDown', !up);
  }
}

/** Lets a header follow the scrolling of an element and of the window. End both results when the header goes. */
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
