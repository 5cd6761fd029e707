import {
  mdiEmoticonExcited,
  mdiEmoticonLol,
  mdiEmoticonSad,
  mdiHandClap,
  mdiHeart,
  mdiThumbUp,
  mdiThumbUpOutline,
} from '@mdi/js';
import { VeltoConstants } from '../../base/index.ts';
import { socialServlet, type Reactions } from '../../contract/index.ts';
import {
  h,
  icon,
  keepFingersOff,
  onPointer,
  Panel,
  Popup,
  VeltoPopupPanel,
  Widget,
  type Drag,
} from '../../kit/index.ts';
import { askSuite, tellFailure } from '../../net/index.ts';
import { sendChange, listOf, parseJson } from '../data/ask.ts';
import { userPicture } from '../people/pictures.ts';

interface Reaction {
  label: string;
  picture: string;
  colour: string;
}
const neutral: Reaction = { label: 'Like', picture: mdiThumbUpOutline, colour: 'var(--ink-soft)' };
/** The reactions by their ids. A tap gives the first one. */
const reactions: Record<string, Reaction> = {
  1: { label: 'Like', picture: mdiThumbUp, colour: '#1a63d6' },
  2: { label: 'Love', picture: mdiHeart, colour: '#c62828' },
  3: { label: 'Applause', picture: mdiHandClap, colour: '#1b7f4b' },
  4: { label: 'Haha', picture: mdiEmoticonLol, colour: '#9a5b00' },
  5: { label: 'Wow', picture: mdiEmoticonExcited, colour: '#7a4bc2' },
  6: { label: 'Sad', picture: mdiEmoticonSad, colour: '#3f5f7f' },
};
const reactionOf = (id: string): Reaction => reactions[id] ?? neutral;

const draw = ({ picture, colour }: Reaction): HTMLElement => {
  const symbol = h('span', { class: 'Velto-ReactionImg' }, icon(picture));
  symbol.style.color = colour;
  return symbol;
};

/**
 * A popup with all reactions side by side. The finger that has opened it may slide to a reaction and let go there;
 * otherwise the user taps one.
 */
class ReactionPicker extends Popup {
  private readonly buttons: HTMLButtonElement[];

  constructor(choose: (id: string) => void) {
    super({ style: 'reaction-picker' });
    this.buttons = Object.entries(reactions).map(([id, reaction]) => {
      const pick = () => {
        this.dispose();
        choose(id);
      };
      const { label } = reaction;
      return h('button', { type: 'button', title: label, 'aria-label': label, onclick: pick }, draw(reaction));
    });
    this.element.ariaLabel = 'Reactions';
    this.element.append(...this.buttons);
    this.listen(window, 'pointerdown', ({ target }) => this.element.contains(target as Node) || this.dispose());
  }

  /** Distance that a finger may leave the row upwards or downwards, in pixels. */
  private static readonly reach = 50;

  /** Marks the reaction under the finger that has opened the popup, and chooses it when the finger lets go. */
  followFinger({ x, y }: { x: number; y: number }): Drag {
    let marked: HTMLButtonElement | undefined;
    const mark = (button?: HTMLButtonElement) => {
      marked = button;
      for (const each of this.buttons) each.classList.toggle('zoomed', each === button);
    };
    return {
      move: ({ right, down }) => {
        const { top, bottom } = this.element.getBoundingClientRect();
        const isNear = y + down > top - ReactionPicker.reach && y + down < bottom + ReactionPicker.reach;
        const isUnderFinger = ({ left, right: end }: DOMRect) => x + right >= left && x + right < end;
        mark(isNear ? this.buttons.find((button) => isUnderFinger(button.getBoundingClientRect())) : undefined);
      },
      drop: () => marked?.click(),
      cancel: () => this.dispose(),
    };
  }
}

/** Whether the answer to a change has the reactions, and not only a word or a result. */
const holdsReactions = (answer: string): boolean =>
  answer.trim().startsWith('{') && Object.values(parseJson<object>(answer)).some((one) => typeof one === 'object');

/** Id of the signed-in user's reaction; empty if he has none. */
function ownReactionIn(data: Reactions): string {
  const isMine = ({ userId }: { userId: string }) => userId.trim() === VeltoConstants.userId;
  return Object.keys(data).find((id) => listOf(data[id]!.usersList).some(isMine)) ?? '';
}

/** The signed-in user's reaction to a post, and those of others. */
export class VeltoReactionPlugin extends Panel {
  private readonly button = h('button', { type: 'button', class: 'Velto-ImgLabelFlwpnl' });
  private readonly peopleButton = h('button', { type: 'button', class: 'Velto-emoticonsFlowPanel' });
  private data: Reactions = {};
  /** Id of the user's own reaction; empty without one. */
  private current = '';
  /** False while a reaction is being sent. */
  private isReady = true;

  constructor(private readonly postId: string) {
    super(h('div', { class: 'Velto-reactionflowPanel' }));
    const button = this.add(new Widget(this.button));
    this.button.title = 'Hold for more reactions';
    this.element.append(this.peopleButton);
    this.button.addEventListener('click', () => {
      // The second tap of a double tap would take the reaction back.
      keepFingersOff([this.button]);
      void this.set(this.current ? '' : '1');
    });
    this.peopleButton.addEventListener('click', () => this.showPeople());
    const open = () => {
      const picker = new ReactionPicker((id) => void this.set(id));
      const { left, top } = this.button.getBoundingClientRect();
      picker.show();
      picker.placeAt(left, top - picker.element.offsetHeight - 4);
      return picker;
    };
    onPointer(button, { lift: (touched) => open().followFinger(touched), press: open });
    this.draw();
  }

  /** Asks the server for the reactions. */
  async load(): Promise<void> {
    this.setReactions(await this.ask());
  }

  private async ask(): Promise<Reactions> {
    const parameters = { action: 'GET_REACTIONS_DATA', POST_ID: this.postId };
    return parseJson<Reactions>(await askSuite({ servlet: socialServlet, parameters, quiet: true }));
  }

  /** Shows the server's reactions. Ignored while our own request runs, because its answer is newer. */
  setReactions(data: Reactions): void {
    if (!this.isReady) return;
    this.data = Object.fromEntries(
      Object.entries(data).map(([id, one]) => [id, { ...one, usersList: listOf(one.usersList) }]),
    );
    this.current = ownReactionIn(data);
    this.draw();
  }

  private draw(): void {
    const own = reactionOf(this.current);
    const label = h('span', { class: 'Velto-lblDescr' }, own.label);
    label.style.color = own.colour;
    this.button.replaceChildren(draw(own), label);
    this.button.ariaPressed = String(this.current !== '');
    const usedReactions = Object.entries(this.data).filter(([, { count }]) => count > 0);
    const total = usedReactions.reduce((sum, [, { count }]) => sum + count, 0);
    this.peopleButton.hidden = !total;
    this.peopleButton.ariaLabel = total === 1 ? '1 reaction' : `${total} reactions`;
    this.peopleButton.replaceChildren(
      ...usedReactions.map(([id]) => draw(reactionOf(id))),
      h('span', { class: 'Velto-totalCountLabel' }, String(total)),
    );
  }

  /** Shows the reaction at once, and sends it. If the server refuses it, the old one returns. */
  private async set(id: string): Promise<void> {
    if (!this.isReady || id === this.current) return;
    const before = this.current;
    this.isReady = false;
    this.current = id;
    this.draw();
    const POST_ID = this.postId;
    try {
      const isMade = async () => ownReactionIn(await this.ask()) === id;
      const answer = await (!id
        ? sendChange('Delete_Reaction', { POST_ID, REACTION_ID: before }, isMade)
        : before
          ? sendChange('Update_ReactionData', { POST_ID, PREV_REACTION_ID: before, NEW_REACTION_ID: id }, isMade)
          : sendChange('REACTION', { POST_ID, REACTION_ID: id }, isMade));
      // If the suite only confirms the change, it is asked for the reactions. If that fails, the change still counts.
      const latest = holdsReactions(answer) ? parseJson<Reactions>(answer) : await this.ask().catch(() => null);
      this.isReady = true;
      if (latest) this.setReactions(latest);
    } catch (error) {
      this.isReady = true;
      this.setReactions(this.data);
      tellFailure(error);
    }
  }

  private showPeople(): void {
    const popup = new VeltoPopupPanel();
    const rows = Object.entries(this.data).flatMap(([id, { usersList }]) =>
      usersList.map(({ userId, userName }) =>
        h('div', { class: 'Velto-userImgborder' }, userPicture(userId), h('span', {}, userName), draw(reactionOf(id))),
      ),
    );
    popup.setContent(h('div', { class: 'reaction-people' }, ...rows));
    popup.showAt(this.peopleButton);
  }
}
