import { escapeHtml } from '../../../base/index.ts';
import type { IntentArgument, IntentDefinition, ValueEntry } from '../../../contract/index.ts';
import { fieldOf } from './instance.ts';

/** Writes each argument in its place. Names are literal, and of two that begin alike the longer one counts. */
function fillSentence(
  { INVOC_STRING, INTENT_ARGS }: IntentDefinition,
  write: (argument: IntentArgument) => string,
): string {
  const found = new Map(INTENT_ARGS.map((argument) => [argument.ARG_NAME, argument]));
  if (!found.size) return INVOC_STRING;
  const names = [...found.keys()].sort((one, other) => other.length - one.length);
  const places = names.map((name) => name.replace(/[\\^$.*+?()[\]{}|]/g, '\\$&')).join('|');
  return INVOC_STRING.replace(new RegExp(`:(${places})`, 'g'), (_, name: string) => write(found.get(name)!));
}

/** The sentence with an input in the place of each argument, for `<dynamic-template>`. */
export const getInvocationTemplate = (assistantId: string, targetId: string, intent: IntentDefinition): string =>
  fillSentence(intent, ({ ARG_NAME }) => {
    const key = `${intent.VXQ_INTENT_ID}:${ARG_NAME}`;
    const [target, assistant, argument] = [targetId, assistantId, key].map(escapeHtml);
    return (
      `<vxq-invoke-input targetid = '${target}' assistantid='${assistant}' userIntentArgKey = '${argument}' >` +
      '</vxq-invoke-input>'
    );
  });

/** The sentence in words: "New visit at Albion Stores on … day …". */
export const sentenceOf = (intent: IntentDefinition, entries: Readonly<Record<string, ValueEntry>> = {}): string =>
  fillSentence(intent, (argument) => {
    const field = fieldOf(argument);
    return (entries[field] ?? intent.VALUES?.[field])?.value ?? `… ${argument.ARG_DESCR ?? argument.ARG_NAME} …`;
  });
