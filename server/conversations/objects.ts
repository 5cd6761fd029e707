/*
 * Answers what a client needs to show the suite's objects: their forms and actions, the layout of
 * their columns, their look-ups, their summaries and their scripts. Most answers are wrapped in
 * `ofObject`, which finds the object and checks the user's rights before the inner function runs.
 * A summary is drawn by one function, `drawSummary`, which works with either of two writers: one
 * leaves XSL instructions for the client to apply, the other fills in the values of a stored
 * record. Forms are numbered from 1 in requests and answers, but from 0 in the arrays.
 */
import { escapeXml, xmlElement } from '../../src/base/index.ts';
import {
  errorAnswer,
  noSummary,
  readTransaction,
  writeItemChangeFields,
  writeLayoutElement,
  writeObjectDetails,
  writeOptions,
  writePophelpInfo,
  type TransactionRow,
} from '../../src/contract/index.ts';
import {
  findObject,
  findRecord,
  may,
  rightsOf,
  rowsOf,
  type Column,
  type Form,
  type SuiteObject,
} from '../company/index.ts';
import { columnInfoOf, savedFiltersOf, searchArgumentsOf } from '../company/search.ts';
import type { Conversation, Reply, SessionCall } from '../suite.ts';

/** Answers a request about an object (`OBJ_NAME`), or refuses it if the user has no right to the object. */
export const ofObject =
  (answer: (object: SuiteObject, call: SessionCall) => Reply) =>
  (call: SessionCall): Reply => {
    // An unknown object and one without rights get the same kind of refusal. The text names the
    // object by its title, or by the requested name if there is no such object.
    const object = findObject(call.suite.company, call.get('OBJ_NAME'));
    if (object && rightsOf(object, call.session.user)) return answer(object, call);
    const description = `${call.session.user.name} has no right to ${object?.title ?? call.get('OBJ_NAME')}.`;
    return errorAnswer({ id: 'RIGHTS', message: 'You may not open this.', description });
  };

/**
 * The object must have at least one form, as the first one supplies the key fields. Actions are
 * filtered by right before they are numbered, so a user who may use the first and third of three
 * gets the ids 1 and 2. Each action is spread after the defaults, and so can override `enabled`,
 * `placement` and even its id.
 */
function describe(object: SuiteObject, { suite, session: { user } }: SessionCall): string {
  const { name, title, forms, actions = [], links, messages, states, successMessage, documents } = object;
  return writeObjectDetails({
    object: {
      objName: name,
      title,
      rights: rightsOf(object, user),
      keyFields: forms[0]!.key.join(','),
      displayMode: 'L',
      loadAtOpen: 'Y',
      successMessage,
      refSeries: documents?.refSeries,
      component: object.component,
      periodKind: object.period?.kind,
      ...states,
    },
    forms: forms.map((form, index) => ({
      ...form,
      no: String(index + 1),
      objName: name,
      formName: form.title,
      tranIdCol: form.key.join(':'),
    })),
    actions: actions
      .filter(({ id = '' }) => may(object, user, id))
      .map((action, index) => ({
        enabled: 'Y',
        placement: '1',
        pageContext: '1',
        actionId: String(index + 1),
        ...action,
      })),
    links,
    messages,
    columnInfo: columnInfoOf(object),
    searchArguments: searchArgumentsOf(object),
    savedFilters: savedFiltersOf(suite.company, user, object),
  });
}

/**
 * Writes three elements for a column: its label, named after the column with `_t` added, its
 * appearance and behaviour, and its data type. The label gets a colon only if there is one, so a
 * column without a label does not show a lone colon.
 */
function writeColumn(column: Column): string {
  const { name, label, edit, format, textCase, group, options, optionList, type, precision = 0, limit } = column;
  return [
    writeLayoutElement('TextObject', { name: `${name}_t`, text: label && `${label}:` }),
    writeLayoutElement('ColumnObject', {
      name,
      editStyle: edit,
      format,
      visible: column.hidden ? '0' : '1',
      required: column.required ? 'Yes' : '',
      protect: column.fixed ? '32766' : '',
      textCase,
      limit: limit ? String(limit) : '',
      groupBox: group,
    }),
    writeLayoutElement('table_column', {
      name,
      type,
      precision: String(precision),
      values: options && writeOptions(options),
      optionList,
    }),
  ].join('');
}

/**
 * The groups come before the columns, whose `groupBox` refers to them by name.
 */
const writeLayout = ({ columns, groups = {} }: Pick<Form, 'columns' | 'groups'>): string =>
  [
    ...Object.entries(groups).map(([name, title]) => writeLayoutElement('GroupBox', { name, title })),
    ...columns.map(writeColumn),
  ].join('');

/** Columns of the form of tax lines, which belongs to no object. */
const taxLines: Column[] = [
  { name: 'line_no__tax', label: 'Line', fixed: true, hidden: true },
  { name: 'tax_code', label: 'Tax', fixed: true },
  { name: 'tax_descr', label: 'Description', fixed: true },
  { name: 'taxable_amt', label: 'Taxed amount', type: 'decimal', precision: 2, fixed: true },
  { name: 'tax_perc', label: 'Percent', type: 'decimal', precision: 2 },
  { name: 'rate_type', label: 'Of', fixed: true, hidden: true },
  { name: 'tax_env', label: 'Environment', fixed: true, hidden: true },
  { name: 'descr', label: 'Taxed as', fixed: true },
  { name: 'tax_amt', label: 'Amount', type: 'decimal', precision: 2, fixed: true },
];

/** Writes the parts of a summary: either as an XSL that the client applies to the rows, or as finished HTML. */
interface SummaryWriter {
  /**
   * The row is absent when XSL is written, because the values are not known yet. An implementation
   * for finished HTML needs it.
   */
  value(column: Column, row?: TransactionRow): string;
  /**
   * The form number counts from 1. The callback is called once without a row for XSL, but once for
   * each row for HTML.
   */
  eachRow(formNo: number, content: (row?: TransactionRow) => string): string;
  /** Returns the content only if the form has rows. */
  ifAny(formNo: number, content: string): string;
}

/**
 * Texts shown instead of stored codes. A checkbox without options of its own shows Yes or No, and
 * other columns without options get an empty table, so that their values are shown as they are.
 */
const shownOptions = ({ options, edit }: Column): Record<string, string> =>
  options ?? (edit === 'checkbox' ? { true: 'Yes', false: 'No' } : {});
/**
 * A code without a text is shown as itself, and a missing value as an empty text. Escaping comes
 * last, so it covers both the looked-up text and the raw value.
 */
const textOf = (column: Column, value = '') => escapeXml(shownOptions(column)[value] ?? value);

const xslWriter: SummaryWriter = {
  value(column) {
    const { name } = column;
    const plain = `<xsl:value-of select="${name}"/>`;
    // One branch for each option: a checkbox `paid` gets a test `paid='true'` that writes Yes and
    // a test `paid='false'` that writes No.
    const texts = Object.entries(shownOptions(column)).map(([code, text]) =>
      xmlElement('xsl:when', { test: `${name}='${code}'` }, { xml: escapeXml(text) }),
    );
    // An `xsl:choose` needs at least one `xsl:when`, so a column without options gets the plain
    // value alone. The last branch shows unknown codes as they are, like `textOf` does for HTML.
    return texts.length ? `<xsl:choose>${texts.join('')}<xsl:otherwise>${plain}</xsl:otherwise></xsl:choose>` : plain;
  },
  // The content is written once as a template, and the XSL processor repeats it for each `Detail`
  // element of this form. Column names in it are therefore relative to that element.
  eachRow: (formNo, content) => `<xsl:for-each select="//Detail${formNo}">${content()}</xsl:for-each>`,
  ifAny: (formNo, content) => `<xsl:if test="//Detail${formNo}">${content}</xsl:if>`,
};

const htmlWriter = (rows: TransactionRow[]): SummaryWriter => ({
  value: (column, row) => textOf(column, row?.values[column.name]),
  eachRow: (formNo, content) => rowsOf(rows, formNo).map(content).join(''),
  // Decides at once, since the rows are known here, while the XSL writer leaves the same decision
  // to the client.
  ifAny: (formNo, content) => (rowsOf(rows, formNo).length ? content : ''),
});

/** Largest number of columns that a phone shows side by side. */
const mostColumns = 4;
/** Largest number of columns that a computer shows side by side. */
const mostWideColumns = 6;
/** Style of a row with more columns: they continue below each other where the screen is narrow. */
const wrapping =
  'display: grid; grid-template-columns: repeat(auto-fit, minmax(6rem, 1fr)); gap: 0.5rem 1rem; overflow-wrap: anywhere';
/** Styles that hide an element on narrow or on wide screens. A summary has no sheet of its own to ask for the width. */
const onlyWide = 'display: block; overflow: hidden; max-height: calc((100vw - 700px) * 99); padding-right: 8px';
/**
 * The factor 99 turns the difference from 700px into a switch. On a screen of 400px this height is
 * 29700px, which hides nothing; at 1000px it is negative, which CSS treats as 0, and the element
 * vanishes. `onlyWide` works the other way round.
 */
const onlyNarrow = 'display: block; overflow: hidden; max-height: calc((700px - 100vw) * 99)';

/**
 * Draws one section for each form, in the order of the forms. It must not look at values itself,
 * as there are none when XSL is written: whatever depends on rows goes through the three functions
 * of the writer.
 */
function drawSummary({ forms }: SuiteObject, { value, eachRow, ifAny }: SummaryWriter): string {
  const drawn = forms.map(({ title, scrFlag, columns }, index) => {
    // Hidden columns and attachments are left out before counting, so the choice of layout depends
    // only on what is shown.
    const shown = columns.filter(({ hidden, edit }) => !hidden && edit !== 'attach');
    const cells = (row?: TransactionRow) => shown.map((column) => `<td>${value(column, row)}</td>`).join('');
    // One table row for each column, with the label on the left, for forms that are drawn as a
    // list of fields.
    const lines = (row?: TransactionRow) =>
      shown
        .map(
          (column) => `<tr><th style="width: 38%">${escapeXml(column.label)}</th><td>${value(column, row)}</td></tr>`,
        )
        .join('');
    const heads = shown.map(({ label }) => `<th>${escapeXml(label)}</th>`).join('');
    // Up to six columns can share a line of headings on a wide screen. With more, the cells
    // continue on further lines, and one line of headings would no longer stand above its values.
    const hasHeads = shown.length <= mostWideColumns;
    const labelOf = ({ label }: Column, style: string) => `<small style="${style}">${escapeXml(label)}</small>`;
    // Each cell carries its own label. With five or six columns the label shows only on narrow
    // screens, since wide ones have the headings; with seven or more it always shows.
    const labelledCells = (row?: TransactionRow) =>
      shown
        .map((column) => `<div>${labelOf(column, hasHeads ? onlyNarrow : 'display: block')}${value(column, row)}</div>`)
        .join('');
    const wideHeads = hasHeads
      ? `<div style="${onlyWide}"><div style="${wrapping}">${shown.map((column) => labelOf(column, '')).join('')}</div></div>`
      : '';
    // Chooses among three layouts: label and value below each other for a form with the flag `F`,
    // a plain table for up to four columns, and a wrapping grid for more.
    const drawTable = () => {
      if (scrFlag === 'F') return eachRow(index + 1, lines);
      if (shown.length <= mostColumns)
        return `<tr>${heads}</tr>${eachRow(index + 1, (row) => `<tr>${cells(row)}</tr>`)}`;
      return eachRow(index + 1, (row) => `<tr><td><div style="${wrapping}">${labelledCells(row)}</div></td></tr>`);
    };
    // Repeats the conditions of the last layout in `drawTable`, since only the grid needs separate
    // headings. The two must change together.
    const isWrapping = scrFlag !== 'F' && shown.length > mostColumns;
    const table = `${isWrapping ? wideHeads : ''}<table>${drawTable()}</table>`;
    // The title is inside the condition too, so a form without rows leaves no empty section
    // behind.
    return ifAny(index + 1, `<h3>${escapeXml(title)}</h3>${table}`);
  });
  return `<div class="summary">${drawn.join('')}</div>`;
}

const writeXsl = (object: SuiteObject): string =>
  '<xsl:stylesheet version="1.0" xmlns:xsl="http://www.w3.org/1999/XSL/Transform"><xsl:output method="html"/>' +
  `<xsl:template match="/">${drawSummary(object, xslWriter)}</xsl:template></xsl:stylesheet>`;

const wizard = 'RIAWizardHandlerServlet';

export const conversations: Conversation[] = [
  {
    path: 'WEBQXTRIARequestHandlerServlet',
    action: 'OBJ_DETAILS',
    answer: ofObject(describe),
  },
  {
    path: wizard,
    action: 'OBJ_FORMS_DET_N_BUTTON_INFO',
    answer: ofObject(describe),
  },
  {
    path: wizard,
    action: 'OBJ_METADATA',
    answer(call) {
      // The tax lines have to be answered before `ofObject`, which looks for an object of that
      // name and checks the rights to it.
      if (call.get('OBJ_NAME') === 'taxtran') return writeLayout({ columns: taxLines });
      return ofObject(({ forms }) => {
        // `FORM_NO` 1 means `forms[0]`. An empty, non-numeric or too large number finds no form,
        // and the answer is the text `false`.
        const form = forms[Number(call.get('FORM_NO')) - 1];
        return form ? writeLayout(form) : 'false';
      })(call);
    },
  },
  // Look-ups that all objects share. This company has none.
  { path: wizard, action: 'OBJ_POPHELPINFO_ALL_X', answer: () => writePophelpInfo([]) },
  {
    path: wizard,
    action: 'OBJ_POPHELPINFO_ALL',
    answer: ofObject(({ forms, offline }, { suite }) => {
      // Columns of all forms are put into one list, so the answer does not tell which form a field
      // belongs to.
      const lookupColumns = forms.flatMap(({ columns }) => columns).filter(({ lookup }) => lookup);
      return writePophelpInfo(
        lookupColumns.map(({ edit, name, lookup }) => ({
          fieldName: name,
          modName: 'W',
          msgTitle: findObject(suite.company, lookup!)?.title,
          // The look-up depends on the typed text only.
          sqlStr: '?',
          autoMinLen: '1',
          defaultCol: '1',
          // Objects that work without a network look up their values in a data model on the device.
          dataModelName: offline ? lookup : '',
          multiOpt: edit === 'multi' ? '1' : '0',
        })),
      );
    }),
  },
  {
    path: wizard,
    action: 'OBJ_ITEMCHANGE_DET',
    answer: ofObject(({ forms }) =>
      writeItemChangeFields(
        forms.flatMap(({ columns }, index) =>
          columns
            .filter(({ recomputes }) => recomputes)
            .map(({ name }) => ({ formNo: String(index + 1), fieldName: name })),
        ),
      ),
    ),
  },
  {
    path: wizard,
    action: 'OBJ_SUMMARY_XSL',
    answer: ofObject((object) => {
      // There are three cases: no summary at all, an XSL, or a summary that is only available as
      // HTML. The empty text stands for the last one and must stay distinct from `noSummary`.
      if (!object.summary) return noSummary;
      // After an empty answer, the client asks for finished HTML.
      return object.summary === 'xsl' ? writeXsl(object) : '';
    }),
  },
  {
    path: 'SummaryServlet',
    action: 'GET_SUMMARY_XML',
    answer: ofObject((object, { suite, get }) => {
      // Removes one colon at the end of the key, so that `A1:` finds the record `A1`, while colons
      // between the parts of a key stay.
      const record = findRecord(suite.company, object.name, get('PK_VALUES').replace(/:$/, ''));
      return record && object.summary ? drawSummary(object, htmlWriter(record)) : noSummary;
    }),
  },
  {
    // The object's own page after a save: see `successMessage`.
    path: 'webqxt/jsp/',
    answer: ({ get }) => ({
      type: 'text/html',
      body: `<h1>${escapeXml(readTransaction(get('responseString')).tranId)}</h1><p>is saved.</p>`,
    }),
  },
  {
    // XSL for the additional information of a row (`additional_info` of the van sales).
    path: 'webqxt/xsl/',
    answer: () => ({
      type: 'text/xsl',
      body: `<xsl:stylesheet version="1.0" xmlns:xsl="http://www.w3.org/1999/XSL/Transform"><xsl:output method="html"/>
        <xsl:template match="/info"><p>Sold by <b><xsl:value-of select="unit"/></b> since <b><xsl:value-of select="since"/></b>.</p></xsl:template>
      </xsl:stylesheet>`,
    }),
  },
  {
    // Script of an object. Most objects of this company have none.
    path: 'webqxt/js/',
    // Takes the object's name from the path: `webqxt/js/order.js` becomes `order`. An unknown
    // object or one without a script gets an empty script rather than an error.
    answer: ({ suite, path }) => ({
      type: 'text/javascript',
      body: findObject(suite.company, path.replace(/^.*\/|\.js$/g, ''))?.script ?? '',
    }),
  },
];
