import { mdiClose, mdiFullscreen } from '@mdi/js';
import { perSession, VeltoGlobal } from '../../base/index.ts';
import { ComponentElement, ComponentLoader, mayCloseComponent } from '../../bridges/bundle/index.ts';
import type { AssistantStart } from '../../contract/index.ts';
import { h, icon, toggleClasses, Widget } from '../../kit/index.ts';
import './assistant.css';

interface AssistantOptions extends AssistantStart {
  /** The assistant listens as soon as it has opened. */
  isVoiceCommand: boolean;
}

/** The assistant, with buttons that close and enlarge it. It is shown in the slide menu, or over the whole page. */
export class AssistantPanel extends Widget {
  private readonly loader = new ComponentLoader('vxq-assistant', `assistant-${Date.now()}`);
  private readonly target: ComponentElement;
  readonly resizeButton = h(
    'button',
    { type: 'button', id: 'resizeAssistant', title: 'Resize', class: 'tesselResizeBtn tessel-ui-fullscreen_expand' },
    icon(mdiFullscreen),
  );
  readonly closeButton = h(
    'button',
    { type: 'button', id: 'closeAssistant', title: 'Close', class: 'tesselCancelBtn' },
    icon(mdiClose),
  );
  private isInMenu = false;

  constructor({ request, response, isVoiceCommand }: AssistantOptions) {
    super(h('div', { id: 'veltoUserInfo-assistantPopup' }));
    this.loader.parameters = {
      cacheComp: 'true',
      showHeader: 'true',
      notificationRequest: request,
      notificationResponse: response,
      // This value tells the assistant that the app itself has opened it.
      callFrom: 'Morvane_tessel',
      ...(isVoiceCommand && { isVoiceCommand: 'true' }),
    };
    this.target = new ComponentElement(this.loader);
    this.target.element.classList.add('veltoUserInfo-myPlacesPopup');
    this.element.append(this.closeButton, this.target.element, this.resizeButton);
    this.onDispose(() => {
      this.target.dispose();
      // The bundle keeps a component with `cacheComp`, but this one never opens again: each panel has its own target.
      this.loader.destroy();
    });
    this.onDispose(VeltoGlobal.getInstance().events.on('sessionChanged', () => this.dispose()));
  }

  /** Shows the assistant. Call it after putting the element into the page. An earlier conversation goes on. */
  async open(isInMenu: boolean): Promise<void> {
    this.isInMenu = isInMenu;
    toggleClasses(this.element, 'assistantPopUp assistantPopUpInMenuPln', isInMenu);
    this.closeButton.hidden = isInMenu;
    this.resizeButton.hidden = !isInMenu;
    this.applyHeader();
    await this.target.open();
    this.applyHeader();
  }

  /** Hides the assistant's header in the slide menu, which has one itself. */
  private applyHeader(): void {
    this.element.querySelector('#vxq_showHeader')?.classList.toggle('showHeader_false', this.isInMenu);
  }

  /** Goes back to the assistant's previous page. False when there is none. */
  goBack(): boolean {
    return this.loader.component?.goBack?.() ?? false;
  }
  /** Returns whether the assistant may end. If entered values would be lost, the user is asked. */
  mayEnd(): Promise<boolean> {
    return mayCloseComponent(this.loader.component);
  }
}

/** The conversation of the slide menu. It outlives the menu, which is built anew each time. */
const menuAssistant = perSession((): { panel: AssistantPanel | null } => ({ panel: null }));

export const getMenuAssistant = (): AssistantPanel =>
  (menuAssistant().panel ??= new AssistantPanel({ request: '', response: '', isVoiceCommand: false }));

/** Ends the conversation of the slide menu. False when the user wants to go on with it. */
export async function endMenuAssistant(): Promise<boolean> {
  const { panel } = menuAssistant();
  if (!panel) return true;
  if (!(await panel.mayEnd())) return false;
  panel.dispose();
  menuAssistant().panel = null;
  return true;
}
