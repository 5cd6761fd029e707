import { checkNull, parseXml, xmlElement } from '../base/index.ts';

/**
 * Reports that the server writes as a PDF, from what the user enters for their arguments.
 *
 * `GET WebQXTRequestHandlerServlet?ACTION=XSD_METADATA` gives the arguments:
 *
 *   <xs:schema xmlns:xs="http://www.w3.org/2001/XMLSchema"><arguments>
 *     <cust_code label="Customer" argType="char" displayType="lookup" required="Y"/></arguments></xs:schema>
 *
 * All other requests send the entered values as `DETAIL_DOM`. `POST WebQXTStatelessItemChangeServlet` with
 * `ACTION=post_item_change` works out the values that depend on the column in focus (`TRANS_DOM`), or those that the
 * form begins with ("itm_default" in place of a column). It answers a transaction whose first row has the changed
 * values. Each open form has an `EDITOR_ID` of its own.
 *
 * `POST WebQXTRequestHandlerServlet` answers the rest, in this order: `VALIDATE_DATA` with "Success" or errors that
 * name an argument, `GET_PRINT_STATUS` with one of `PrintStatus`, `VIEW_REPORT` with the PDF. `isConfirmReprint` is
 * "true" where the user has agreed to print the report again.
 */
export interface ReportArgument {
  name: string;
  label: string;
  /** "char", "number", "decimal" or "date". */
  argType: string;
  /** "list" has options, "lookup" records of the report's look-up; all others are edited as their type. */
  displayType: string;
  required: boolean;
  readOnly: boolean;
  /** Code and text. */
  options: [string, string][];
}

const schemaName = 'xs:schema';

export function writeReportArguments(reportArguments: readonly ReportArgument[]): string {
  const written = reportArguments.map(({ name, required, readOnly, options, ...texts }) =>
    xmlElement(
      name,
      { ...texts, required: required ? 'Y' : null, readOnly: readOnly ? 'Y' : null },
      { xml: options.map(([code, text]) => xmlElement('option', { code }, text)).join('') },
    ),
  );
  const xml = xmlElement('arguments', {}, { xml: written.join('') });
  return xmlElement(schemaName, { 'xmlns:xs': 'http://www.w3.org/2001/XMLSchema' }, { xml });
}

/** Reads the arguments of a report, if it has any. Throws when the text is no schema. */
export function readReportArguments(text: string): ReportArgument[] {
  const schema = parseXml(text).documentElement;
  if (schema.tagName !== schemaName) throw new Error('This report cannot be read.');
  const list = [...schema.children].find(({ tagName }) => tagName === 'arguments');
  return [...(list?.children ?? [])].map((argument) => {
    const attribute = (name: string) => checkNull(argument.getAttribute(name));
    return {
      name: argument.tagName,
      label: attribute('label') || argument.tagName,
      argType: attribute('argType'),
      displayType: attribute('displayType'),
      required: attribute('required') === 'Y',
      readOnly: attribute('readOnly') === 'Y',
      options: [...argument.children].map((option) => [option.getAttribute('code') ?? '', option.textContent ?? '']),
    };
  });
}

/** Writes the entered values as `DETAIL_DOM`. */
export function writeReportValues(objName: string, values: Iterable<[name: string, value: string]>): string {
  const fields = [...values].map(([name, value]) => xmlElement(name, {}, value)).join('');
  const detail = xmlElement('Detail1', { id: '1 ', domID: 1, objName }, { xml: fields });
  const around = (name: string, description: string, xml: string) =>
    xmlElement(name, {}, { xml: `<description>${description}</description>${xml}` });
  const header = around('Header0', 'Header0 members', detail);
  const root = around('DocumentRoot', 'Datawindow Root', around('group0', 'Group0 description', header));
  return `<?xml version='1.0' encoding='UTF-8'?>${root}`;
}

/** Writes the column in focus as `TRANS_DOM`. That of a process has its rows, too. */
export function writeReportHeader(objName: string, focusedColumn: string, formNo = 1, rows = ''): string {
  const attributes = {
    objName,
    pageContext: '1',
    objContext: String(formNo),
    editFlag: 'E',
    focusedColumn,
    elementName: '',
    keyValue: '1',
    taxKeyValue: '1',
    saveLevel: '0',
    forcedSave: 'false',
    taxInFocus: 'false',
  };
  const xml = Object.entries(attributes).map(([name, value]) => xmlElement(name, {}, value));
  const header = xmlElement('header', {}, { xml: xml.join('') });
  return `<?xml version='1.0' encoding='utf-8'?>${xmlElement('Root', {}, { xml: header + rows })}`;
}

/**
 * "S": the report may be printed. "W": it was printed already, and the user is asked whether he wants it again. All
 * others refuse it: "E" because the user may not print it again, "USR_SITE_E" because the site is not his, and
 * "INC_RPNT_SQL_E" because the suite's own rule for it is wrong.
 */
export type PrintStatus = 'S' | 'W' | 'E' | 'USR_SITE_E' | 'INC_RPNT_SQL_E';
