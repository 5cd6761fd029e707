import { Injectable } from '@angular/core';
import { BehaviorSubject, type Observable } from 'rxjs';
import { messageOf, writeLog } from '../../base/index.ts';
import { componentCopies, dataModelFile, type DataModelRequest } from '../../contract/index.ts';
import { page, userName } from './page.ts';
import { askForJson, isOutOfReach } from './server.ts';

/** The first value of every stream: the data is still on its way. */
export const loadingValue = { reponse: 'loading' };

/** Reads data models: named sets of rows, which some parameters narrow. The shell is asked first, then the server. */
@Injectable({ providedIn: 'root' })
export class DataModelService {
  /**
   * Returns a new stream for each call: the loading value, then the data. The stream fails when the data cannot be had.
   * `scopeParams` holds parameters, and `scopeKey` the names of those that narrow the data, both joined by "&".
   */
  getDataModelData(dataModelName: string, scopeParams = '', scopeKey = '', isRefresh = false): Observable<unknown> {
    const answer = new BehaviorSubject<unknown>(loadingValue);
    const request = { dataModelName, datasourceKey: dataModelName, scopeParams, scopeKey, isRefresh };
    const succeed = (data: unknown) => {
      writeLog(`Data model loaded successfully for: ${dataModelName}`);
      answer.next(data);
    };
    const askServer = () => {
      this.readFromServer(request).then(succeed, (error: unknown) => {
        writeLog(`Eror while loading Data model ${dataModelName}: ${messageOf(error)}`); // the suite's own spelling
        answer.error(error);
      });
    };
    page.callDataModel(
      request,
      (_key, data) => {
        try {
          succeed(typeof data === 'string' ? JSON.parse(data) : data);
        } catch {
          askServer();
        }
      },
      askServer,
    );
    return answer;
  }

  /** Reads a data model from its file on the server, or from a copy when the server is out of reach. */
  private async readFromServer({ dataModelName, scopeParams, scopeKey }: DataModelRequest): Promise<unknown> {
    const names = scopeKey.split('&').filter(Boolean);
    const scope = scopeParams.split('&').filter((pair) => names.includes(pair.split('=')[0]!));
    const file = dataModelFile(dataModelName, scope.join('&'));
    const key = `${file}_${userName()}`;
    try {
      const data = await askForJson({ servlet: `resource/DataModels/${encodeURIComponent(file)}.json` });
      componentCopies.put(key, JSON.stringify(data));
      return data;
    } catch (error) {
      const copy = isOutOfReach(error) && componentCopies.get(key);
      if (copy) return JSON.parse(copy);
      throw error;
    }
  }
}
