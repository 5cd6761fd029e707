import { buildQueryString, messageOf, openScreen, writeLog } from '../../../base/index.ts';
import { closeComponentPopups } from '../../../bridges/bundle/index.ts';
import type { ListQuery, PageQuestion } from '../../../contract/index.ts';
import * as net from '../../../net/index.ts';
import { askFormLayout, findEntry, loadObjDetails, noteChange, userMenu } from '../../../objects/index.ts';
import { userWork } from '../../../storage/index.ts';

/** Throws without a network. A component that gets this failure shows the last copy of its data. */
function throwIfOffline(): void {
  if (net.isOffline()) throw new net.SuiteFailure('network', { words: 'You are offline.' });
}

/** A component's request in the form that the app sends. Throws without a network. */
function questionOf({ servlet, query, reference, parameters, ...rest }: PageQuestion): net.SuiteQuestion {
  throwIfOffline();
  const address = query
    ? `${servlet}${servlet.includes('?') ? '&' : '?'}${buildQueryString(Object.entries(query))}`
    : servlet;
  // A request with a reference may be repeated, because the server counts it only once.
  const referenceParameter = reference ? { randomStr: reference } : {};
  return {
    servlet: address,
    parameters: { ...parameters, ...referenceParameter },
    ...(reference && { isRepeatable: true }),
    ...rest,
  };
}

/** Functions by which components of the bundle ask the suite, find pictures and open lists. */
export const requestFunctions = {
  async askSuite({ mayChange, ...question }: PageQuestion): Promise<string> {
    const request = questionOf(question);
    if (!(mayChange ?? question.isChange)) return net.askSuite(request);
    // A component's change outdates all copied lists, because the app does not know which object it changes.
    await noteChange();
    return net.askSuite(request).finally(() => noteChange());
  },
  askFile: async (question: PageQuestion): Promise<Blob> => net.askFile(questionOf(question)),
  async askFormLayout(objName: string, formNo: number): Promise<string> {
    throwIfOffline();
    return askFormLayout(objName, formNo);
  },
  async findLockMessage(objName: string, values: Record<string, string>): Promise<string> {
    throwIfOffline();
    return (await loadObjDetails(objName, { quiet: true })).getLockMessage(values);
  },
  suiteAddress: (servlet: string, parameters?: Record<string, string>): string => net.suiteAddress(servlet, parameters),
  getUserImage: (userId: string): string =>
    net.suiteAddress(`resource/images/users/${encodeURIComponent(userId.trim())}.png`),
  getResourceImage: (objName: string, value: string): string =>
    net.suiteAddress('CustomMenuImageServlet', { fldValue: value, object: objName, objName }),

  titleOfObject: (objName: string): string => userMenu.find(objName)?.title || objName,

  async openList(objName: string, query?: ListQuery): Promise<boolean> {
    try {
      await openScreen('feed', { ...(await findEntry(objName)), objType: 'T' }, { query });
      closeComponentPopups();
      return true;
    } catch (error) {
      writeLog(`The list of ${objName} does not open: ${messageOf(error)}`);
      net.tellFailure(error);
      return false;
    }
  },
};

const workOf = (name: string) => userWork(`COMPONENT_WORK_${name}`);

/** Functions that keep the work entered in a component until the server has it. */
export const workFunctions = {
  keepWork: (name: string, work: unknown): Promise<void> => workOf(name).save(JSON.stringify(work)),
  findWork: <Work>(name: string): Promise<Work | null> => workOf(name).readJson<Work | null>(null),
  dropWork: (name: string): Promise<void> => workOf(name).remove(),
};
