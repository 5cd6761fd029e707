import { h } from '../../kit/index.ts';

/** A button that a swipe over a feed row reveals. */
export interface ActionButton {
  name: string;
  iconClass: string;
  /** A colour or a gradient. By default, the position in the strip decides. */
  colour?: string;
  onClick?: (event: MouseEvent) => void;
}
type Side = 'left' | 'right';

const coloursByPlace: Record<Side, string[]> = {
  right: ['#37BC9B', '#a9a9a9', '#2087fc'],
  left: ['#2087fc', '#a9a9a9', '#37BC9B'],
};

function actionButton({ name, iconClass, colour, onClick }: ActionButton, index: number, side: Side): HTMLElement {
  const button = h(
    'button',
    { type: 'button', id: 'actionBtn', onclick: onClick as EventListener },
    h('div', { class: iconClass }),
    h('div', { class: 'label' }, name),
  );
  const background = colour || (coloursByPlace[side][index] ?? '');
  button.classList.toggle('gradient', background.includes(','));
  button.style.background = background;
  return button;
}

const strip = (buttons: ActionButton[], side: Side): HTMLElement =>
  h(
    'div',
    { class: `action-strip ${side}HoriPanel` },
    ...buttons.map((button, index) => actionButton(button, index, side)),
  );

/** The strip of buttons at the left of a feed row. */
export const addToLeftSp = (buttons: ActionButton[]): HTMLElement => strip(buttons, 'left');
export const addToRightSp = (buttons: ActionButton[]): HTMLElement => strip(buttons, 'right');
