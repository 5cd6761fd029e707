import { openScreen, VeltoConstants } from '../../base/index.ts';
import type { ApplicationEntry } from '../../contract/index.ts';
import { tellFailure } from '../../net/index.ts';
import { lastSignIn } from '../../storage/index.ts';
import { chooseApplication } from '../forms/choices.ts';
import { StepScreen } from '../forms/step-screen.ts';

/** The user's other applications, from the server's list at the last sign-in. */
export async function findOtherApplications(): Promise<ApplicationEntry[]> {
  const groups = await lastSignIn.applicationGroups.readJson<Record<string, string>>({});
  return Object.entries(groups)
    .filter(([name]) => name !== VeltoConstants.conApplNm)
    .map(([name, details]) => {
      // The details are "description~group".
      const [description = '', group = ''] = details.split('~');
      return { name, description, group };
    });
}

async function choose(screen: StepScreen, applications: ApplicationEntry[]): Promise<void> {
  const chosen = await chooseApplication(screen, applications);
  if (!chosen) return screen.goBack();
  try {
    await openScreen('changeApplication', chosen);
    // The user has unsaved work and did not want to lose it.
    if (VeltoConstants.conApplNm !== chosen.name) screen.goBack();
  } catch (error) {
    tellFailure(error);
    await choose(screen, applications);
  }
}

/** Lets the user change to one of the applications. */
export async function offerApplications(applications: ApplicationEntry[]): Promise<void> {
  const screen = new StepScreen('Velto Application', '');
  // The footer leads back, and the title needs the whole bar of a small phone.
  screen.headerGrid.setWidget(null, 2);
  screen.enter();
  await choose(screen, applications);
}
