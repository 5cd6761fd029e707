// Components and their markup call every function that is exported here on the window: see `index.ts`.

import { messageOf, writeLog } from '../../../base/index.ts';
import { nativeShell } from '../../../bridges/index.ts';
import type { DataModelRequest } from '../../../contract/index.ts';
import { isNetworkPoor } from '../../../net/index.ts';
import { _downloadFiles } from './documents.ts';

/** Data models that the native shell keeps; only some shells do. */
interface DataModelStore {
  getDefaultDataModel(
    name: string,
    /** See `getScopeKey`. The request's own `scopeKey` has only the names. */
    scopeKey: string,
    scopeParams: string,
    isRefresh: boolean,
    success: (answer: unknown) => void,
    failure: (reason: unknown) => void,
  ): void;
}
const dataModelStore = () => (window as { datamodel?: DataModelStore }).datamodel;

/**
 * The parameters that select a part of a data model: "SITE=S1&YEAR=2026". `names` chooses them: "SITE&YEAR". The shell
 * names a file after the text, so "/" becomes "~", and a name that is listed twice adds its parameter twice.
 */
export function getScopeKey(names = '', parameters = ''): string {
  const selectedNames = names.split('&').filter(Boolean);
  return parameters
    .split('&')
    .map((pair) => pair.split('='))
    .flatMap(([name, value = '']) =>
      selectedNames.filter((one) => one === name).map(() => `${name}=${value.replaceAll('/', '~')}`),
    )
    .join('&');
}

/** Asks the shell for a data model. `onFailure` is called if the shell has none. */
export function callDataModel(
  { dataModelName, datasourceKey, scopeParams = '', scopeKey, isRefresh }: DataModelRequest,
  onAnswer: (key: string, answer: unknown) => void,
  onFailure: () => void,
): void {
  const models = dataModelStore();
  if (!models) return onFailure();
  models.getDefaultDataModel(
    dataModelName,
    getScopeKey(scopeKey, scopeParams),
    `${scopeParams}&`,
    isRefresh,
    (answer) => onAnswer(datasourceKey, answer),
    () => onFailure(),
  );
}

/** Loads the index of brands for the player of presentations, and their pictures to the device. */
export function callPresDataModel(isRefresh: boolean): void {
  const onIndex = (answer: unknown) => {
    _downloadFiles(String(answer));
    nativeShell
      .exec('PresentationPlayer', 'getIndexData', [[answer]])
      .catch((error) => writeLog(`No player of presentations: ${messageOf(error)}`));
  };
  dataModelStore()?.getDefaultDataModel('brands_index_dm', '', '&', isRefresh, onIndex, (reason) =>
    writeLog(`No index of presentations: ${String(reason)}`),
  );
}

export const checkNetwork = (answer: (isGood: boolean) => void): void =>
  void isNetworkPoor().then((isPoor) => answer(!isPoor));

const unknownPosition = 'The position of this device is not known. Please check that its location service is on.';

/** Finds the position of the device. `failed` gets the reason if there is none. */
export function getCurrentLatLongPosition(
  answer: (position: { latitude: number; longitude: number }) => void,
  failed?: (reason: string) => void,
): void {
  nativeShell.position().then(
    ({ latitude, longitude }) => answer({ latitude, longitude }),
    (error) => {
      writeLog(`Exception in getCurrentLatLongPosition: [${messageOf(error)}`);
      failed?.(unknownPosition);
    },
  );
}

const speech = 'SpeechRecognition';

/** Whether the device can recognise speech. */
export const hasSpeech = (): Promise<boolean> =>
  nativeShell.exec(speech, 'isRecognitionAvailable').then(
    (answer) => String(answer) === 'true',
    () => false,
  );
export const hasSpeechPermission = async (): Promise<boolean> =>
  String(await nativeShell.exec(speech, 'hasPermission')) === 'true';
export async function requestSpeechPermission(): Promise<void> {
  await nativeShell.exec(speech, 'requestPermission');
}
/** Returns the most likely text for the spoken words. */
export const listenToSpeech = async (): Promise<string> =>
  String([await nativeShell.exec<string | string[]>(speech, 'startListening')].flat()[0] ?? '');
export async function stopListening(): Promise<void> {
  await nativeShell.exec(speech, 'stopListening');
}
