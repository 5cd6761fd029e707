import { Injectable } from '@angular/core';
import { messageOf, pageStore, parseXml, writeLog } from '../../../base/index.ts';
import {
  componentCopies,
  readFormLayout,
  readObjectDetails,
  wizardServlet,
  type BackgroundJob,
  type FormField,
  type PageQuestion,
  type SavedFilter,
  type SearchArgument,
} from '../../../contract/index.ts';
import { readLookupRows, type LookupRow } from '../../core/lookup-rows.ts';
import { page, userName } from '../../core/page.ts';
import { isOutOfReach } from '../../core/server.ts';
import type { FilterColumn } from './filters.ts';

/** The data of an object that the search panel needs. */
export interface SearchObject {
  objName: string;
  title: string;
  columns: FilterColumn[];
  searchArguments: SearchArgument[];
  savedFilters: SavedFilter[];
}

const yesNo = new Map([
  ['true', 'Yes'],
  ['false', 'No'],
]);
const optionsOf = (field: FormField | undefined) =>
  field?.editStyle === 'checkbox' ? yesNo : field?.options?.size ? field.options : null;

/** Loads the data of the search menu from the server, also for its list "Uploads". */
@Injectable({ providedIn: 'root' })
export class SearchMenuService {
  /** The pattern that was found last; see `getDateFormat`. */
  private dateFormat = 'dd/MM/yy';
  /** The pattern of the page that has opened the search menu; empty if it named none. */
  private applDateFormatFromJsp = '';

  /** Rows of a look-up. The device keeps them for the signed-in user until they are refreshed. */
  async getPophelpData(
    parameters: Record<string, string>,
    refId: string,
    refresh: boolean,
    objName: string,
  ): Promise<LookupRow[]> {
    const user = userName();
    const key = user && `${user}_${refId}_${objName}`;
    const copy = refresh ? null : this.readCopy(key);
    if (copy) return copy;
    const rows = readLookupRows(await page.askSuite({ servlet: wizardServlet, parameters, quiet: true }));
    if (key && rows.length) componentCopies.put(key, JSON.stringify(rows));
    return rows;
  }

  private readCopy(key: string): LookupRow[] | null {
    try {
      const rows: unknown = JSON.parse((key && componentCopies.get(key)) || 'null');
      if (Array.isArray(rows) && rows.every((row: Partial<LookupRow> | null) => typeof row?.id === 'string'))
        return rows as LookupRow[];
    } catch {
      // The server is asked again, and a new copy takes the place of the damaged one.
    }
    return null;
  }

  async findObject(objName: string): Promise<SearchObject> {
    const [details, fields] = await Promise.all([
      this.ask(`OBJ_DETAILS_${objName}`, () => {
        const parameters = { ACTION: 'OBJ_DETAILS', OBJ_NAME: objName, PAGE_CTX: '1' };
        return page.askSuite({ servlet: 'WEBQXTRIARequestHandlerServlet', parameters, quiet: true });
      }),
      this.findFields(objName),
    ]);
    const { object, columnInfo, searchArguments, savedFilters } = readObjectDetails(details);
    const columns = columnInfo.map((column): FilterColumn => {
      return { ...column, options: optionsOf(fields.find(({ name }) => name === column.logicalName)) };
    });
    return { objName, title: object.title || objName, columns, searchArguments, savedFilters };
  }

  /** Loads the fields of an object. Without them the user types codes, and cannot choose them. */
  private async findFields(objName: string): Promise<FormField[]> {
    try {
      return readFormLayout(await this.ask(`OBJ_METADATA_${objName}`, () => page.askFormLayout(objName, 1))).fields;
    } catch (error) {
      writeLog(`The codes of ${objName} cannot be shown by their names: ${messageOf(error)}`);
      return [];
    }
  }

  /** Asks for data that seldom change. Without a network the last answer is used. */
  private async ask(copyName: string, askServer: () => Promise<string>): Promise<string> {
    const user = userName();
    const key = user && `${user}_SEARCH_MENU_${copyName}`;
    try {
      const text = await askServer();
      if (key) componentCopies.put(key, text);
      return text;
    } catch (error) {
      const copy = key && isOutOfReach(error) ? componentCopies.get(key) : null;
      if (!copy) throw error;
      return copy;
    }
  }

  /** Asks how far uploads are. `readJobs` reads the answer, `getErrorData` one that tells of an error. */
  uploadStatus(parameters: Record<string, string>): Promise<string> {
    const question: PageQuestion = { servlet: 'UploadStatusServlet', parameters, quiet: true };
    return page.askSuite(question);
  }

  /** Jobs of an answer; null for an empty one. Throws for one that is no list. */
  readJobs(text: string): BackgroundJob[] | null {
    if (!text.trim()) return null;
    const jobs: unknown = JSON.parse(text);
    if (!Array.isArray(jobs)) throw new Error('no list of jobs');
    return jobs as BackgroundJob[];
  }

  /** Message, trace and description of an error answer, each empty where it has none. */
  getErrorData(xml: string): [message: string, trace: string, description: string] {
    try {
      const answer = parseXml(xml);
      const textOf = (name: string) => answer.getElementsByTagName(name)[0]?.firstChild?.nodeValue ?? '';
      return [textOf('message'), textOf('trace'), textOf('description')];
    } catch {
      return ['', '', ''];
    }
  }

  setApplDateFormatFromJsp(pattern: string): void {
    this.applDateFormatFromJsp = pattern;
  }

  /** The pattern in which the server takes dates. */
  getDateFormat(): string {
    const { applDateFormatFromJsp } = this;
    const pattern = applDateFormatFromJsp.trim() ? applDateFormatFromJsp : pageStore().getItem('APPL_DATE_FORMAT');
    return (this.dateFormat = pattern || this.dateFormat);
  }
}
