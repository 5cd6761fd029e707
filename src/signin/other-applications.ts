import { messageOf, openScreen, plainAlert, VeltoConstants } from '../base/index.ts';
import type { ApplicationEntry } from '../contract/index.ts';
import { RequestStopped } from '../net/index.ts';
import { chooseApplication } from './choices.ts';
import { readForAll } from './connections.ts';
import { StepScreen } from './step-screen.ts';

/** The user's applications but the one at hand, as the last sign-in was told of them. */
export async function findOtherApplications(): Promise<ApplicationEntry[]> {
  const known = JSON.parse((await readForAll('applGrpDetails')) || '{}') as Record<string, string>;
  return Object.entries(known)
    .filter(([name]) => name !== VeltoConstants.conApplNm)
    .map(([name, details]) => {
      const [description = '', group = ''] = details.split('~');
      return { name, description, group };
    });
}

/** Lets the user go over to one of the applications. */
export async function offerApplications(applications: ApplicationEntry[]): Promise<void> {
  const screen = new StepScreen('Velto Application', '');
  // On a small phone the title needs the whole bar.
  screen.setHeaderWidget(screen.backButton, 2);
  const choice = chooseApplication(screen, applications);
  screen.enter();
  const chosen = await choice;
  if (!chosen) return screen.goBack();
  try {
    await openScreen('changeApplication', chosen);
  } catch (error) {
    if (!(error instanceof RequestStopped)) plainAlert(messageOf(error));
  }
}
