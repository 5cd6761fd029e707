import { readFinishAnswer, writeTransaction } from '../../contract/index.ts';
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

/** Saves a transaction. Rejects when it was not: everything is as before, and it can be finished again. */
export async function finish(session: EditorSession): Promise<Finished> {
  const { data, offline, selection, server, subForms, way } = session;
  const { formNo } = way.place;
  await subForms.removeOrphans(way.place);
  await selection.dropUnchosen(formNo);
  if (session.kind === 'process') return { ...(await finishProcess(session)), isWaiting: false };
  if (offline && server.device) return finishOnDevice(session, offline);
  const answer = readFinishAnswer(
    await server.askForText({ action: 'finish', formNo, fields: data.getOwnRows(formNo) }),
  );
  // On a weak network nothing was sent.
  return answer.tranId || !offline ? { ...answer, isWaiting: false } : finishOnDevice(session, offline);
}
