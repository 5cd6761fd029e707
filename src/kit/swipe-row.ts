import { h, icon } from './elements.ts';
import { onPointer, type Drag, type PressPoint } from './pointer.ts';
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
const wholeSwipeShare = 0.5;
/** A pull of fewer pixels shows no actions. */
const minimalPull = 20;
/** A finger that drifts further up or down than this many pixels does not swipe. */
const maximalDrift = 50;

/** The action buttons beside a row that is pulled. Only one row shows them at a time. */
class ActionStrip {
  private static open: ActionStrip | null = null;
  private readonly listening = new AbortController();
  private readonly element: HTMLElement;
  private readonly actions: readonly SwipeAction[];

  constructor(
    private readonly row: SwipedRow,
    /** 1 for the left side, -1 for the right one. */
    readonly side: number,
  ) {
    ActionStrip.open?.close();
    ActionStrip.open = this;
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
    const closeByTap = (event: Event) => {
      if (this.element.contains(event.target as Node)) return;
      event.preventDefault();
      event.stopImmediatePropagation();
      this.close();
    };
    window.addEventListener('click', closeByTap, { capture: true, signal });
    window.addEventListener('scroll', () => this.close(), { capture: true, signal });
    window.addEventListener('keydown', () => this.close(), { capture: true, signal });
  }

  get width(): number {
    return this.actions.length * buttonWidth;
  }

  /** The outermost action, once the finger has gone far enough to run it. */
  private outermost(pulled: number): SwipeAction | undefined {
    const isWhole = pulled > Math.max(this.width + minimalPull, this.row.element.offsetWidth * wholeSwipeShare);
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
    if (action || pulled <= minimalPull) this.close();
    else this.follow(this.width);
    action?.run();
  }

  close(): void {
    this.listening.abort();
    if (ActionStrip.open === this) ActionStrip.open = null;
    this.element.remove();
    this.row.element.classList.remove('swiped');
    this.row.element.style.removeProperty('--pulled');
  }
}

function swipe(row: SwipedRow): Drag {
  let strip: ActionStrip | null = null;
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
        strip = (side > 0 ? row.left : row.right).length ? new ActionStrip(row, side) : null;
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
 * Shows the actions of a row when a finger pulls it aside. If it is pulled far enough, the outermost action runs at
 * once. `find` returns the touched row. Offer the actions elsewhere too, for users who do not swipe.
 */
export function onRowSwipe(widget: Widget, find: (point: PressPoint) => SwipedRow | null): void {
  onPointer(widget, {
    pull(point, isSideways, { right }) {
      const row = isSideways && !point.byMouse ? find(point) : null;
      return row && (right > 0 ? row.left : row.right).length ? swipe(row) : null;
    },
  });
}
