import { readFinishAnswer, writeTransaction, type FinishAnswer } from '../../contract/index.ts';
import { isOffline, SuiteFailure } from '../../net/index.ts';
import { isRemoved } from '../../objects/index.ts';
import { saveAndSend, type MVeltoOffline } from '../../offline/index.ts';
import { DeviceSide } from './device.ts';
import type { Finished } from './faces.ts';
import { finishProcess } from './process.ts';
import type { EditorSession } from './session.ts';

/** The device has the transaction first; the server may take it from there. */
async function finishOnDevice(session: EditorSession, offline: MVeltoOffline): Promise<Finished> {
  const { data, details, fields, mode, server, start } = session;
  (server.device ?? new DeviceSide(session, offline)).writeForms();
  const key = await saveAndSend(offline, start.entry.title, fields.takeError);
  const rows = data.getSavedRows().filter((row) => !isRemoved(row));
  const answer = { editFlag: mode, tranId: key ?? '', rows };
  const [keyColumn] = details.getKeyColumns(1);
  for (const { formNo, values } of rows) if (formNo === 1 && keyColumn) values[keyColumn] ||= answer.tranId;
  return {
    ...answer,
    dataXml: writeTransaction(answer),
    isWaiting: key === null,
    isPartial: key !== null && server.isBehind,
  };
}

async function finishOnServer(session: EditorSession): Promise<FinishAnswer> {
  const { data, server, way } = session;
  const { formNo } = way.place;
  try {
    return readFinishAnswer(await server.askForText({ action: 'finish', formNo, fields: data.getOwnRows(formNo) }));
  } catch (error) {
    // Only the answer may have got lost.
    if (!(error instanceof SuiteFailure) || ['network', 'answer'].includes(error.reason))
      session.isOutcomeUnknown = true;
    throw error;
  }
}

/** Saves a transaction. Rejects when it was not: everything is as before, and it can be finished again. */
export async function finish(session: EditorSession): Promise<Finished> {
  const { kind, selection, server, subForms, way } = session;
  const { formNo } = way.place;
  await subForms.removeOrphans(way.place);
  await selection.dropUnchosen(formNo);
  // Nobody but the server can run a process.
  const offline = kind === 'process' ? null : session.offline;
  if (offline && server.device) return finishOnDevice(session, offline);
  // What fails before the server is asked to finish has certainly not been saved.
  if (isOffline() && !offline) throw new SuiteFailure('network', { words: true });
  await server.reach();
  if (kind === 'process') return { ...(await finishProcess(session)), isWaiting: false };
  const answer = await finishOnServer(session);
  if (answer.tranId || !offline) return { ...answer, isWaiting: false };
  // On a weak network nothing was sent. What an earlier try may have saved, the device would send once more.
  if (session.isOutcomeUnknown) throw new SuiteFailure('poor', { words: true });
  return finishOnDevice(session, offline);
}
