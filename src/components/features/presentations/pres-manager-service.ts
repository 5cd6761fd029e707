import { Injectable, signal } from '@angular/core';
import { from, type Observable } from 'rxjs';
import { buildQueryString, getRandomNumber, messageOf } from '../../../base/index.ts';
import {
  componentCopies,
  composedPresentationsPath,
  documentRequest,
  readPresentation,
  viewerServlet,
  type OfferedBrands,
  type Presentation,
  type PresentationList,
  type SavedPresentation,
} from '../../../contract/index.ts';
import { page } from '../../core/page.ts';
import { askForChange, askForJson, isOutOfReach, throwIfRefused, unreadable } from '../../core/server.ts';
import { previewOfType } from '../../dashboards/engine/pictures.ts';

/** A presentation that the server doesn't have yet. It lies on the device until then. */
export interface WaitingPresentation {
  /** Reference of the save, so that it counts once. */
  reference: string;
  presentation: Presentation;
  /** The reason why the server has refused it. */
  fault?: string;
}

const workName = 'PRESENTATIONS';
const listCopy = 'PRESENTATION_LIST';
const brandsCopy = (presId: string) => `PRESENTATION_BRANDS_${presId}`;

/** Identifies a waiting presentation with its values: one that was changed since has another text. */
const contentOf = ({ reference, presentation }: WaitingPresentation) => JSON.stringify([reference, presentation]);

/** Asks for presentations and their brands, and saves them. Its errors have words for the user. */
@Injectable()
export class PresManagerService {
  /** Setting of the installation. It is a part of every picture's address. */
  enterprise = '';
  /** Presentations that wait on the device, the newest first. */
  readonly waiting = signal<readonly WaitingPresentation[]>([]);
  /** True while the list or the brands are copies, because there is no network. */
  readonly isCopy = signal(false);

  private async ask<Answer extends object>(
    path: string,
    parameters: Record<string, string>,
    copyKey: string,
  ): Promise<Answer> {
    try {
      const answer = await askForJson<Answer | null>({ servlet: `${composedPresentationsPath}/${path}`, parameters });
      if (!answer) throw unreadable();
      throwIfRefused(answer);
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
    const { presentations } = await this.ask<PresentationList>('list', {}, listCopy);
    return (presentations ?? []).map(readPresentation);
  }

  /** Delivers the brands that are offered for a presentation. */
  getPresBrands({ presId }: Presentation): Observable<OfferedBrands> {
    return from(this.ask<OfferedBrands>('brands', { presId }, brandsCopy(presId)));
  }

  /** New presentations that the server has taken although its answer got lost, by their references. */
  private readonly arrived = new Map<string, Presentation>();

  createReference = (): string => String(getRandomNumber());

  /** Resolves when the last change has ended, whether it has succeeded or failed. */
  private lastChange = Promise.resolve();
  /**
   * Changes the waiting presentations, one change after another. They are read anew, because another tab may have added
   * some.
   */
  private changeWaiting(change: (waiting: WaitingPresentation[]) => WaitingPresentation[]): Promise<void> {
    const changed = this.lastChange.then(async () => {
      const waiting = change((await page.findWork<WaitingPresentation[]>(workName)) ?? []);
      if (waiting.length) await page.keepWork(workName, waiting);
      else await page.dropWork(workName);
      this.waiting.set(waiting);
    });
    this.lastChange = changed.catch(() => {});
    return changed;
  }

  /** Keeps a presentation on the device until the server has it. */
  keep(entry: WaitingPresentation): Promise<void> {
    const isOther = ({ reference, presentation }: WaitingPresentation) =>
      reference !== entry.reference && (!presentation.presId || presentation.presId !== entry.presentation.presId);
    return this.changeWaiting((waiting) => [entry, ...waiting.filter(isOther)]);
  }

  /**
   * Sends all waiting presentations. A refused one keeps the reason, and does not hold up the others. `onSaved` gets
   * the server's version of a saved one, null if only the list has it, and the server's own words, which may be empty.
   */
  async sendWaiting(onSaved: (presentation: Presentation | null, words: string) => void): Promise<void> {
    const tried = new Set<string>();
    const next = () => this.waiting().findLast((entry) => !tried.has(contentOf(entry)));
    for (let entry = next(); entry; entry = next()) {
      const { reference, presentation } = entry;
      const content = contentOf(entry);
      tried.add(content);
      try {
        const { accepted, words } = await this.send(reference, presentation);
        if (accepted) this.copyBrands(presentation.presId, accepted.presId);
        // A presentation that was changed meanwhile goes on waiting.
        await this.changeWaiting((waiting) => waiting.filter((one) => contentOf(one) !== content));
        onSaved(accepted, words);
      } catch (error) {
        if (isOutOfReach(error)) return;
        const fault = messageOf(error);
        await this.changeWaiting((waiting) =>
          waiting.map((one) => (contentOf(one) === content ? { ...one, fault } : one)),
        );
      }
    }
  }
  private async send(reference: string, json: Presentation): Promise<{ accepted: Presentation | null; words: string }> {
    const servlet = `${composedPresentationsPath}/save`;
    const { presentations: earlier = [] } = JSON.parse(componentCopies.get(listCopy) ?? '{}') as PresentationList;
    const isArrived = (one: Presentation) =>
      !earlier.some(({ presId }) => presId === one.presId) &&
      one.presDescr === json.presDescr &&
      one.presDetail === json.presDetail;
    // Saved twice, a changed presentation stays the same. A new one would be there twice.
    const look = async () => {
      const { presentations = [] } = await askForJson<PresentationList>({
        servlet: `${composedPresentationsPath}/list`,
        parameters: {},
      });
      const found = presentations.map(readPresentation).find(isArrived);
      if (found) this.arrived.set(reference, found);
      return found !== undefined;
    };
    const question = { servlet, json, reference };
    const { answer, sentence } = await askForChange<SavedPresentation>(question, json.presId ? 'repeat' : look);
    const accepted = readPresentation({ ...json, ...(this.arrived.get(reference) ?? answer.presentation) });
    return { accepted: accepted.presId ? accepted : null, words: sentence };
  }

  /**
   * Copies the brands of a new presentation to its id from the server, under which they are looked for without a
   * network.
   */
  private copyBrands(from: string, to: string): void {
    const copy = from === to ? null : componentCopies.get(brandsCopy(from));
    if (copy) componentCopies.put(brandsCopy(to), copy);
  }

  /** Address of a document's thumbnail. A picture is its own thumbnail. */
  setImgUrl(docId: string, docType: string): string {
    const type = docType.trim();
    if (!/^(png|jpe?g)$/i.test(type)) return previewOfType(type);
    const query = { ...documentRequest(docId, type), ENTERPRISE: this.enterprise };
    return `${page.getQVHostURL()}/tarvex/${viewerServlet}?${buildQueryString(Object.entries(query))}`;
  }
}
