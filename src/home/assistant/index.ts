import type { AppScreen } from '../../base/index.ts';
import { closeWithComponents } from '../../bridges/bundle/index.ts';
import { readAssistantStart } from '../../contract/index.ts';
import { DialogPopup } from '../../kit/index.ts';
import { AssistantPanel } from './panel.ts';

export { endMenuAssistant, getMenuAssistant } from './panel.ts';

/** Shows an assistant over the whole page. Closing it ends the conversation, unless it comes from the slide menu. */
export class AssistantPopup extends DialogPopup implements AppScreen {
  readonly screenKey = '';

  constructor(
    private readonly panel: AssistantPanel,
    private readonly isFromMenu: boolean,
  ) {
    super({ style: 'assistantPopUpShow', glass: 'bgGlass' }, false);
    this.element.ariaLabel = 'Assistant';
    this.element.append(panel.element);
    panel.closeButton.onclick = () => void this.leave();
    // The assistant may open a screen of the app, which this popup would cover.
    closeWithComponents(this);
    this.onDispose(() => isFromMenu || panel.dispose());
  }

  enter(): void {
    if (this.disposed || this.isShowing) return;
    this.show();
    void this.panel.open(false);
  }
  close(): void {
    this.dispose();
  }

  protected override cancel(): void {
    if (!this.panel.goBack()) void this.leave();
  }
  private async leave(): Promise<void> {
    if (this.isFromMenu || (await this.panel.mayEnd())) this.dispose();
  }
}

/** Opens the assistant with a request, or with the start text of a notification or the shell. */
export const openAssistant = (argument: string, isVoiceCommand = false): AppScreen =>
  new AssistantPopup(new AssistantPanel({ ...readAssistantStart(argument), isVoiceCommand }), false);
