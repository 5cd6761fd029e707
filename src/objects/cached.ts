import {
  checkNull,
  debugLog,
  isTrue,
  messageOf,
  parseXml,
  perSession,
  VeltoConstants,
  VeltoGlobal,
} from '../base/index.ts';
import { isNoList } from '../contract/index.ts';
import { askSuite, BackgroundWork, isOffline, SuiteFailure, type SuiteQuestion } from '../net/index.ts';
import { userCopy } from '../storage/index.ts';

export const requestServlet = 'WEBQXTRIARequestHandlerServlet';

/**
 * Key of a cached answer. The storage tells users and sites apart; two applications of a user, and two connections,
 * are told apart here.
 */
export function cacheKey(name: string): string {
  const hasConnections = isTrue(VeltoConstants.userConnections);
  return (hasConnections ? VeltoGlobal.getInstance().connectionKeyPath : `${VeltoConstants.conApplNm}/`) + name;
}

/** A request whose answer is cached on the device. */
export interface CachedQuestion extends SuiteQuestion {
  /** Name under which the answer is cached. */
  name: string;
  /** Whether an answer is whole. Others are never cached. By default, the answer must be XML. */
  isUsable?: (text: string) => boolean;
  /** Loads the file, for an answer that only names one. */
  getWhole?: (text: string) => Promise<string>;
  /** Shown while the server is asked. */
  info?: string;
  /**
   * The object may have no such list. The text is empty then, and is not cached. Without a network and without a copy,
   * the object counts as one that has none: the device has loaded its lists together with its forms.
   */
  isOptional?: boolean;
  /** The answer holds the user's rights: an old copy counts only while the server cannot be reached. */
  holdsRights?: boolean;
  /** Called when a copy was used, and the server's new answer differs from it. */
  onRenewed?: () => void;
}

/** Keys of the answers that were cached in this session. */
const currentKeys = perSession(() => new Set<string>());

/** Reads a cached answer. Resolves to the empty text when there is none. */
export const findCached = async (name: string): Promise<string> => checkNull(await userCopy(cacheKey(name)).read());

/** Caches an answer. When the device is full, the app works on and asks the server again next time. */
export async function keepCached(name: string, text: string): Promise<void> {
  const key = cacheKey(name);
  const keys = currentKeys();
  if (await userCopy(key).keep(text)) keys.add(key);
  else keys.delete(key);
}

/** Makes `askCached` ask the server again, after a change that the cached answer does not show. */
export const forgetAnswer = (name: string): boolean => currentKeys().delete(cacheKey(name));

/** How long to wait for fresh rights before the old copy is used, in milliseconds. */
const rightsPatience = 3000;

/** A request whose answer will be cached, and that others may wait for, too. */
interface OpenQuestion {
  begin: number;
  answer: Promise<string>;
  background?: BackgroundWork;
}
/** Open questions by the keys of their copies. */
const openQuestions = perSession(() => new Map<string, OpenQuestion>());

/**
 * Asks the server, unless the same question is open already. If nobody waits in the background any more, it hurries.
 */
function askOnce(question: CachedQuestion): OpenQuestion {
  const [open, key] = [openQuestions(), cacheKey(question.name)];
  const earlier = open.get(key);
  if (earlier) {
    if (!question.background) earlier.background?.hurry();
    return earlier;
  }
  const answer = askAnew(question).finally(() => open.delete(key));
  const opened = { begin: performance.now(), answer, background: question.background };
  open.set(key, opened);
  return opened;
}

/** Asks for an answer of which there is no copy. After a failure of an earlier request, the caller asks for himself. */
async function askFirst(question: CachedQuestion): Promise<string> {
  const isOpen = openQuestions().has(cacheKey(question.name));
  const { answer } = askOnce(question);
  return isOpen ? answer.catch(() => askAnew(question)) : answer;
}

/**
 * Gives the cached answer, or else the server's. A copy from an earlier session is used once more while a new one is
 * fetched. A copy that holds rights is used only when the server cannot be reached, or answers late: the late answer is
 * stored for the next time.
 */
export async function askCached(question: CachedQuestion): Promise<string> {
  const copy = await findCached(question.name);
  if (!copy) return question.isOptional && isOffline() ? '' : askFirst(question);
  if (isOffline() || currentKeys().has(cacheKey(question.name))) return copy;
  const { holdsRights, background = holdsRights ? undefined : new BackgroundWork(), onRenewed } = question;
  const { begin, answer } = askOnce({ ...question, quiet: true, background });
  const renewedText = answer.then(
    (text) => {
      if (text !== copy) onRenewed?.();
      return text;
    },
    (error) => {
      if (error instanceof SuiteFailure && error.reason === 'network') return copy;
      throw error;
    },
  );
  if (!holdsRights) {
    renewedText.catch((error) => debugLog(`${question.name} stays as it was: ${messageOf(error)}`));
    return copy;
  }
  const remaining = begin + rightsPatience - performance.now();
  const late = new Promise<string>((resolve) => setTimeout(() => resolve(copy), Math.max(0, remaining)));
  return Promise.race([renewedText, late]);
}

export function isXml(text: string): boolean {
  try {
    parseXml(text);
    return true;
  } catch {
    return false;
  }
}

/** Asks the server without looking into the cache, and caches the answer. */
export async function askAnew(question: CachedQuestion): Promise<string> {
  const { name, isUsable = isXml, getWhole, info = 'Loading', isOptional, ...others } = question;
  const { holdsRights: _, onRenewed: __, ...request } = others;
  const keys = currentKeys();
  if (!request.quiet) VeltoGlobal.getInstance().setLoadingInfo(info);
  const answer = await askSuite(request);
  const text = getWhole ? await getWhole(answer) : answer;
  if (isOptional && isNoList(text)) return '';
  if (!isUsable(text)) throw new SuiteFailure('answer', { words: 'The server has not answered. Please try again.' });
  // If another user has signed in meanwhile, the answer does not belong in his storage.
  if (keys === currentKeys()) await keepCached(name, text);
  return text;
}

/** Gives the server's current answer, or the cached one when the server gives none that can be used. */
export async function askNewest(question: CachedQuestion): Promise<string> {
  try {
    return await askAnew(question);
  } catch (error) {
    const isLost = error instanceof SuiteFailure && ['network', 'answer'].includes(error.reason);
    const copy = isLost && (await findCached(question.name));
    if (!copy) throw error;
    return copy;
  }
}
