import { Injectable, signal } from '@angular/core';
import { from, type Observable } from 'rxjs';
import { getRandomNumber, messageOf } from '../../../base/index.ts';
import {
  blankPresentation,
  componentCopies,
  composedPresentationsPath,
  type OfferedBrands,
  type Presentation,
  type PresentationList,
  type SavedPresentation,
} from '../../../contract/index.ts';
import { page } from '../../core/page.ts';
import { askForJson, isOutOfReach } from '../../core/server.ts';

/** A presentation that the server doesn't have yet. It lies on the device until then. */
export interface WaitingPresentation {
  /** Names the save, so that it counts once. */
  reference: string;
  presentation: Presentation;
  /** Why the server has refused it. */
  fault?: string;
}

const workName = 'PRESENTATIONS';
const listCopy = 'PRESENTATION_LIST';
const brandsCopy = (presId: string) => `PRESENTATION_BRANDS_${presId}`;

/** A failure whose words the server has sent with a good status. */
function check({ result, message }: { result?: string; message?: string }): void {
  if (result !== 'success') throw new Error(message || 'The server has refused this. Please try again.');
}

/** Asks for presentations and their brands, and saves them. What it throws has words for the user. */
@Injectable()
export class PresManagerService {
  /** Setting of the installation; it goes along when a picture is asked for. */
  enterprise = '';
  /** Newest first. */
  readonly waiting = signal<readonly WaitingPresentation[]>([]);
  /** Without a network the list and the brands are those of last time. */
  readonly isCopy = signal(false);

  private async ask<Answer extends { result?: string; message?: string }>(
    path: string,
    parameters: Record<string, string>,
    copyKey: string,
  ): Promise<Answer> {
    try {
      const answer = await askForJson<Answer>({ servlet: `${composedPresentationsPath}/${path}`, parameters });
      check(answer);
      componentCopies.put(copyKey, JSON.stringify(answer));
      this.isCopy.set(false);
      return answer;
    } catch (error) {
      const copy = isOutOfReach(error) && componentCopies.get(copyKey);
      if (!copy) throw error;
      this.isCopy.set(true);
      return JSON.parse(copy) as Answer;
    }
  }

  async getPresentations(): Promise<Presentation[]> {
    this.waiting.set((await page.findWork<WaitingPresentation[]>(workName)) ?? []);
    const { presentations = [] } = await this.ask<PresentationList>('list', {}, listCopy);
    return presentations.map((one) => ({ ...blankPresentation, ...one }));
  }

  /** Delivers the brands that are offered for a presentation. */
  getPresBrands({ presId }: Presentation): Observable<OfferedBrands> {
    return from(this.ask<OfferedBrands>('brands', { presId }, brandsCopy(presId)));
  }

  createReference = (): string => String(getRandomNumber());

  private async setWaiting(waiting: readonly WaitingPresentation[]): Promise<void> {
    this.waiting.set(waiting);
    if (waiting.length) await page.keepWork(workName, waiting);
    else await page.dropWork(workName);
  }

  /** Keeps a presentation on the device until the server has it. */
  keep(entry: WaitingPresentation): Promise<void> {
    const isOther = ({ reference, presentation }: WaitingPresentation) =>
      reference !== entry.reference && (!presentation.presId || presentation.presId !== entry.presentation.presId);
    return this.setWaiting([entry, ...this.waiting().filter(isOther)]);
  }

  /** Sends all that waits. One that is refused holds up no other, and keeps the reason. */
  async sendWaiting(saved: (presentation: Presentation) => void): Promise<void> {
    for (const entry of this.waiting().toReversed()) {
      try {
        const answer = await askForJson<SavedPresentation>({
          servlet: `${composedPresentationsPath}/save`,
          json: entry.presentation,
          reference: entry.reference,
        });
        check(answer);
        if (!answer.presentation) throw new Error('The answer of the server cannot be read. Please try again.');
        saved(answer.presentation);
        this.copyBrands(entry.presentation.presId, answer.presentation.presId);
        await this.setWaiting(this.waiting().filter((one) => one !== entry));
      } catch (error) {
        if (isOutOfReach(error)) return;
        const fault = messageOf(error);
        await this.setWaiting(this.waiting().map((one) => (one === entry ? { ...entry, fault } : one)));
      }
    }
  }

  /** A new presentation has its id from now on; without a network its brands are looked for under that. */
  private copyBrands(from: string, to: string): void {
    const copy = from === to ? null : componentCopies.get(brandsCopy(from));
    if (copy) componentCopies.put(brandsCopy(to), copy);
  }
}
