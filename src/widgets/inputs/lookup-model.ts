import { perSession } from '../../base/index.ts';
import { dataModelFile, readPophelpAnswer, type PophelpAnswer, type PophelpMetadata } from '../../contract/index.ts';

interface ReadModel {
  answer: Promise<PophelpAnswer>;
  /** Day on which the model was read. On another day, it may have expired. */
  day: string;
}

/** Data models that look-ups have read, by their name and the settings with which they were read. */
const models = perSession(() => new Map<string, ReadModel>());
let isListening = false;

const keyOf = (name: string, { defaultCol, multiOpt, msgTitle, thumbAltCol, thumbImageCol }: PophelpMetadata) =>
  [dataModelFile(name), defaultCol, multiOpt, msgTitle, thumbAltCol, thumbImageCol].join('\n');

/** The records of a data model. They are read once in a session, and again when the model has changed. */
export async function readLookupModel(definition: PophelpMetadata): Promise<PophelpAnswer> {
  const { dataModelName: name } = definition;
  const { checkValidity, getDataModelData, offlineNews } = await import('../../offline/index.ts');
  if (!isListening) offlineNews.on('dataModel', forget);
  isListening = true;
  const key = keyOf(name, definition);
  const day = new Date().toDateString();
  const readModel = models().get(key);
  if (readModel && (readModel.day === day || checkValidity(name))) return readModel.answer;
  const answer = getDataModelData(name).then((text) => readPophelpAnswer(text, definition));
  models().set(key, { answer, day });
  answer.catch(() => models().delete(key));
  return answer;
}

function forget(file: string): void {
  for (const key of models().keys()) if (key.startsWith(`${file}\n`)) models().delete(key);
}
