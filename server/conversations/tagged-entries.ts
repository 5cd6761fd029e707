/*
 * Answers with one flat list of the records that the user has tagged. Tags are stored by reference
 * series and record key, so each series is first led back to its object, and each key to its
 * record.
 */
import { taggedEntriesAction, type TaggedEntry } from '../../src/contract/index.ts';
import { findRecord, headOf, rightsOf } from '../company/index.ts';
import { settingsOf, tagsOf } from '../company/search.ts';
import type { Conversation } from '../suite.ts';

export const conversations: Conversation[] = [
  {
    // Lists the records that the user has tagged, with their tags.
    path: 'WEBQXTRIARequestHandlerServlet',
    action: taggedEntriesAction,
    answer({ suite: { company }, session: { user } }) {
      const entries = [...tagsOf(company, user)].flatMap(([series, records]) => {
        const object = company.objects.find(({ documents }) => documents?.refSeries === series);
        // A series without an object, or one whose object gives the user no rights, adds nothing
        // to the list.
        if (!object || !rightsOf(object, user)) return [];
        const names = new Map(settingsOf(company, user, object).tags.map(({ id, description }) => [id, description]));
        return [...records].flatMap(([key, tags]): TaggedEntry[] => {
          const record = findRecord(company, object.name, key);
          if (!record || !tags.length) return [];
          const DESCR = headOf(record).cust_name ?? '';
          // Tag ids become descriptions here; an id that is no longer in the settings is dropped.
          const TAGS = tags.flatMap((id) => names.get(id) ?? []);
          return [{ OBJ_NAME: object.name, REF_ID: key, OBJ_TITLE: object.title, DESCR, TAGS }];
        });
      });
      return { type: 'application/json', body: JSON.stringify(entries) };
    },
  },
];
