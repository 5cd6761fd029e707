import { checkNull, parseXml, xmlElement } from '../base/index.ts';
import { attributeRecord } from './records.ts';

/**
 * Filters, tags and search arguments by which a user finds the records of an object. All requests go to
 * `WEBQXTRIARequestHandlerServlet`.
 *
 * Saved filters, search arguments and the columns of filters come with `OBJ_DETAILS`:
 *
 *   <ColumnInfo displayName="Total" logicalName="total" physicalName="H.TOTAL" type="decimal"/>
 *   <SearchArgument name="from_date" label="From" type="date" period="from" required="Y"/>
 *   <SearchArgument name="cust_code" label="Customer" type="char" lookup="Y" multiOpt="1"/>
 *   <SavedFilter default_opt="Y"><Name>Large ones</Name><Expression> H.TOTAL > '1000' </Expression></SavedFilter>
 *
 * `SAVE_FILTER` (`FILTER_NAME`, `DEFAULT_OPT`, `FILTER_STR`: the expression) and `DELETE_FILTER` (`FILTER_STR`: the
 * removal list) answer "<Root><Detail>Success</Detail></Root>". A name that is there already gets the new expression.
 */
const blankArgument = {
  name: '',
  label: '',
  type: 'char',
  /** "from" and "to" take the two ends of a period. */
  period: '',
  /** "Y": without it the server answers no records. */
  required: '',
  /** "Y": its values are looked up, under the object and the argument's name. */
  lookup: '',
  /** Text that is sent with the request of its look-up. */
  sqlInput: '',
  /** "1": it takes several values, with commas. */
  multiOpt: '',
};
export type SearchArgument = typeof blankArgument;
export const SearchArgument = attributeRecord('SearchArgument', blankArgument);

export interface SavedFilter {
  name: string;
  expression: string;
  /** The filter is in use when the feed opens. */
  isDefault: boolean;
}
export const writeSavedFilter = ({ name, expression, isDefault }: SavedFilter): string =>
  xmlElement(
    'SavedFilter',
    { default_opt: isDefault ? 'Y' : 'N' },
    { xml: xmlElement('Name', {}, name) + xmlElement('Expression', {}, expression) },
  );
/** Of two filters with the same name the later one counts. */
export function readSavedFilters(parent: Document | Element): SavedFilter[] {
  const entries = [...parent.getElementsByTagName('SavedFilter')].map((element): [string, SavedFilter] => {
    const [name = '', expression = ''] = [...element.children].map(({ textContent }) => textContent ?? '');
    return [name, { name, expression, isDefault: element.getAttribute('default_opt')?.trim() === 'Y' }];
  });
  return [...new Map(entries).values()];
}

export const writeRemovalList = (names: readonly string[]): string =>
  `<ROOT>${names.map((name) => xmlElement('filter_name', {}, name)).join('')}</ROOT>`;
export const readRemovalList = (text: string): string[] =>
  [...parseXml(text).getElementsByTagName('filter_name')].map(({ textContent }) => textContent ?? '');

/** Answer to a filter that was saved or deleted. */
export const filterSuccess = '<Root><Detail>Success</Detail></Root>';

/**
 * Quick filters and tags of a user: `GET_TAG_DTL` with `OBJ_NAME` and `USER_ID`. Every change answers the same
 * document with the change in it: `ADD_QUICK_FLTR_DTL`, `REMOVE_QUICK_FLTR_DTL`, `UPD_QUICK_FLTR_OPT_DTL`,
 * `UPDATE_USER_TAG_SETTING`. The first one answers "Exist" or "columnExist" if there is a quick filter of that name or
 * for that column.
 *
 *   <Root>
 *     <QuickFilter name="Status" type="C" column="order_status" gui="many" formNo="1" default_opt="N">
 *       <Value>O</Value>
 *     </QuickFilter>
 *     <QuickFilter name="Large" type="E" formNo="1" default_opt="Y"><Value> H.TOTAL > '1000' </Value></QuickFilter>
 *     <TAG_ID id="1"><DESCR>Call back</DESCR><COLOR>Red</COLOR></TAG_ID>
 *   </Root>
 */
export interface QuickFilter {
  name: string;
  /** "C" offers the values of a column, "E" is an expression. */
  type: 'C' | 'E';
  column: string;
  /** Whether one value of the column may be chosen or many. */
  choice: 'many' | 'one';
  formNo: number;
  /** Whether the expression is in use when the feed opens. The saved values of a column always are. */
  isDefault: boolean;
  /** The saved values of a column, or the expression. */
  values: string[];
}

export const tagColours = ['red', 'yellow', 'purple', 'pink', 'orange', 'green', 'gray', 'cyan', 'blue'] as const;
export type TagColour = (typeof tagColours)[number];
export interface Tag {
  id: string;
  description: string;
  colour: TagColour;
}

export interface FeedSettings {
  filters: QuickFilter[];
  tags: Tag[];
}

export function writeFeedSettings({ filters, tags }: FeedSettings): string {
  const valuesOf = ({ values }: QuickFilter) => values.map((value) => xmlElement('Value', {}, value)).join('');
  const content = [
    ...filters.map((filter) => {
      const { name, type, column, choice, formNo, isDefault } = filter;
      const attributes = {
        name,
        type,
        column,
        gui: choice,
        formNo: String(formNo),
        default_opt: isDefault ? 'Y' : 'N',
      };
      return xmlElement('QuickFilter', attributes, { xml: valuesOf(filter) });
    }),
    ...tags.map(({ id, description, colour }) =>
      xmlElement('TAG_ID', { id }, { xml: xmlElement('DESCR', {}, description) + xmlElement('COLOR', {}, colour) }),
    ),
  ];
  return `<Root>${content.join('')}</Root>`;
}

/** Returns the id of a tag. Servers name its attribute in different ways: "id", "value". */
const readTagId = ({ attributes }: Element): string =>
  ([...attributes].find(({ name }) => /id$/i.test(name)) ?? attributes[0])?.value ?? '';

export function readFeedSettings(text: string): FeedSettings {
  const root = parseXml(text);
  const all = (tag: string) => [...root.getElementsByTagName(tag)];
  const attribute = (element: Element, name: string) => element.getAttribute(name) ?? '';
  const child = (element: Element, tag: string) => checkNull(element.getElementsByTagName(tag)[0]?.textContent);
  return {
    filters: all('QuickFilter').map((element) => ({
      name: attribute(element, 'name'),
      type: attribute(element, 'type') === 'E' ? 'E' : 'C',
      column: attribute(element, 'column').toLowerCase(),
      choice: attribute(element, 'gui') === 'one' ? 'one' : 'many',
      formNo: Number(attribute(element, 'formNo')) || 1,
      isDefault: attribute(element, 'default_opt') === 'Y',
      values: [...element.getElementsByTagName('Value')].map(({ textContent }) => textContent ?? ''),
    })),
    tags: all('TAG_ID').map((element) => ({
      id: readTagId(element),
      description: child(element, 'DESCR'),
      colour: tagColours.find((colour) => colour === child(element, 'COLOR').toLowerCase()) ?? 'gray',
    })),
  };
}

/**
 * Tags of records, by reference series and key: `GET_REF_SER_TAG_DTL` with `REF_SER`, and `GET_ALL_TAG_DTL` for all
 * series. `UPDATE_REF_TAG` sets a tag or takes it away: `REF_SER`, `REF_IDS` (a JSON list of keys) and `TAG` ("3-true"
 * or "3-false"); done, it answers "success", in any letter case.
 */
export interface RecordTags {
  series: string;
  key: string;
  tags: string[];
}
export const writeRecordTags = (records: readonly RecordTags[]): string =>
  `<Root>${records.map(({ series, key, tags }) => xmlElement('RECORD', { series, key, tags: tags.join() })).join('')}</Root>`;
export const readRecordTags = (text: string): RecordTags[] =>
  [...parseXml(text).getElementsByTagName('RECORD')].map((element) => ({
    series: element.getAttribute('series') ?? '',
    key: element.getAttribute('key') ?? '',
    tags: (element.getAttribute('tags') ?? '').split(',').filter(Boolean),
  }));
