import { h, icon } from './elements.ts';
import { onPointer, type Drag, type Touched } from './pointer.ts';
import type { Widget } from './widget.ts';

export interface SwipeAction {
  name: string;
  /** Path of its picture, as `icon()` draws it. */
  picture: string;
  colour: string;
  run(): void;
}

/** A row with its actions. Pulled to the right it shows the left actions, pulled to the left the right ones. */
export interface SwipedRow {
  element: HTMLElement;
  left: readonly SwipeAction[];
  right: readonly SwipeAction[];
}

const buttonWidth = 60;
/** Part of a row's width that a finger must cover to run the outermost action. */
const wholeSwipe = 0.5;
/** A pull of fewer pixels shows no actions. */
const least = 20;
const maximalDrift = 50;

/** The buttons that come up beside a row that is pulled. At most one row has some. */
class Strip {
  private static open: Strip | null = null;
  private readonly listening = new AbortController();
  private readonly element: HTMLElement;
  private readonly actions: readonly SwipeAction[];

  constructor(
    private readonly row: SwipedRow,
    /** 1 for the left side, -1 for the right one. */
    readonly side: number,
  ) {
    Strip.open?.close();
    Strip.open = this;
    this.actions = side > 0 ? row.left : row.right;
    const buttons = this.actions.map(({ name, picture, colour, run }) => {
      const press = () => {
        this.close();
        run();
      };
      const attributes = { type: 'button', style: `background:${colour}`, onclick: press };
      return h('button', attributes, icon(picture), h('span', {}, name));
    });
    this.element = h('div', { class: `swipe-strip ${side > 0 ? 'at-left' : 'at-right'}` }, ...buttons);
    row.element.classList.add('swiped');
    row.element.append(this.element);
    const { signal } = this.listening;
    // A tap anywhere else only closes the row.
    const leave = (event: Event) => {
      if (this.element.contains(event.target as Node)) return;
      event.preventDefault();
      event.stopImmediatePropagation();
      this.close();
    };
    window.addEventListener('click', leave, { capture: true, signal });
    window.addEventListener('scroll', () => this.close(), { capture: true, signal });
    window.addEventListener('keydown', () => this.close(), { capture: true, signal });
  }

  get width(): number {
    return this.actions.length * buttonWidth;
  }

  /** The outermost action, once the finger has gone far enough to run it. */
  private outermost(pulled: number): SwipeAction | undefined {
    const isWhole = pulled > Math.max(this.width + least, this.row.element.offsetWidth * wholeSwipe);
    return isWhole ? this.actions.at(this.side > 0 ? 0 : -1) : undefined;
  }

  follow(pulled: number): void {
    const { element, row, side } = this;
    row.element.style.setProperty('--pulled', `${side * pulled}px`);
    element.style.width = `${pulled}px`;
    const { colour = '' } = this.outermost(pulled) ?? {};
    element.classList.toggle('whole', colour !== '');
    element.style.background = colour;
  }

  drop(pulled: number): void {
    const action = this.outermost(pulled);
    if (action || pulled <= least) this.close();
    else this.follow(this.width);
    action?.run();
  }

  close(): void {
    this.listening.abort();
    if (Strip.open === this) Strip.open = null;
    this.element.remove();
    this.row.element.classList.remove('swiped');
    this.row.element.style.removeProperty('--pulled');
  }
}

function swipe(row: SwipedRow): Drag {
  let strip: Strip | null = null;
  let isOver = false;
  const cancel = () => {
    isOver = true;
    strip?.close();
  };
  return {
    move({ right, down }) {
      if (isOver) return;
      if (Math.abs(down) > maximalDrift) return cancel();
      const side = Math.sign(right);
      if (side && side !== strip?.side) {
        strip?.close();
        strip = (side > 0 ? row.left : row.right).length ? new Strip(row, side) : null;
      }
      strip?.follow(Math.abs(right));
    },
    drop({ right }) {
      if (!isOver) strip?.drop(Math.abs(right));
    },
    cancel,
  };
}

/**
 * Shows the actions of rows when a finger pulls them aside. Pulled far enough, the outermost one runs at once. `find`
 * gives the row that was touched. The actions must also be offered elsewhere, for users who do not swipe.
 */
export function onRowSwipe(widget: Widget, find: (touched: Touched) => SwipedRow | null): void {
  onPointer(widget, {
    pull(touched, isSideways, { right }) {
      const row = isSideways && !touched.byMouse ? find(touched) : null;
      return row && (right > 0 ? row.left : row.right).length ? swipe(row) : null;
    },
  });
}
