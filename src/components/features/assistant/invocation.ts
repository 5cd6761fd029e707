import { escapeHtml } from '../../../base/index.ts';
import type { IntentArgument, IntentDefinition, ValueEntry } from '../../../contract/index.ts';
import { fieldOf } from './instance.ts';

/**
 * Replaces each ":NAME" of an intent's sentence by the text for that argument. Longer names are tried first, so that
 * ":date" does not match the beginning of ":date_to".
 */
function fillSentence(
  { INVOC_STRING, INTENT_ARGS }: IntentDefinition,
  textFor: (argument: IntentArgument) => string,
): string {
  const argumentsByName = new Map(INTENT_ARGS.map((argument) => [argument.ARG_NAME, argument]));
  if (!argumentsByName.size) return INVOC_STRING;
  const names = [...argumentsByName.keys()].sort((one, other) => other.length - one.length);
  const namePattern = names.map((name) => name.replace(/[\\^$.*+?()[\]{}|]/g, '\\$&')).join('|');
  return INVOC_STRING.replace(new RegExp(`:(${namePattern})`, 'g'), (_, name: string) =>
    textFor(argumentsByName.get(name)!),
  );
}

/** The sentence with an input for each argument, as a template for `<dynamic-template>`. */
export const getInvocationTemplate = (assistantId: string, targetId: string, intent: IntentDefinition): string =>
  fillSentence(intent, ({ ARG_NAME }) => {
    const key = `${intent.VXQ_INTENT_ID}:${ARG_NAME}`;
    const [target, assistant, argument] = [targetId, assistantId, key].map(escapeHtml);
    return (
      `<vxq-invoke-input targetid = '${target}' assistantid='${assistant}' userIntentArgKey = '${argument}' >` +
      '</vxq-invoke-input>'
    );
  });

/** The sentence as text. Missing values are shown by name: "New visit at Albion Stores on … day …". */
export const sentenceOf = (intent: IntentDefinition, entries: Readonly<Record<string, ValueEntry>> = {}): string =>
  fillSentence(intent, (argument) => {
    const field = fieldOf(argument);
    return (entries[field] ?? intent.VALUES?.[field])?.value ?? `… ${argument.ARG_DESCR ?? argument.ARG_NAME} …`;
  });
