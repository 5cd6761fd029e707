import { getValueByTagName, parseXml, xmlElement } from '../base/index.ts';

/**
 * Table and columns in which the server looks up a scanned value. `ScanLookupServlet` answers the text of `returnField`
 * (`RETFIELD`) in the row of the `TABLE` whose `FIELD` has the `VALUE`, or an empty text.
 */
export interface ScanLookup {
  table: string;
  field: string;
  returnField: string;
  /** The scan input whose value is looked up, and then replaced by the text that was found. */
  returnColumn: string;
}

export interface ScanStep {
  field: string;
  label: string;
  /**
   * `plain` takes the scanned text as it is, `lookup` looks it up on the server, `weigh` takes it as the code of a
   * weighing machine and reads the weight there, `yesNo` is a question.
   */
  kind: 'plain' | 'lookup' | 'weigh' | 'yesNo';
  /** A form has two sequences: rows are entered in one and checked in the other. */
  mode: 'entry' | 'check';
  /** May be left empty. */
  optional: boolean;
  lookup: ScanLookup;
}

/**
 * A condition that chooses the input after that of `field`. `SubString(1, A, 3, 5)` leads to the third input if the
 * first character is an "A", and else to the fifth.
 */
export interface ScanCondition {
  field: string;
  condition: string;
}

export interface ScanMetadata {
  steps: ScanStep[];
  conditions: ScanCondition[];
  /** Members of a scanned JSON object, in the order in which the inputs take them. */
  mapping: string[];
  /** "E": the `actions` follow a finished scan. */
  kind: string;
  /** "N" opens the next form, "S" saves the transaction. */
  actions: string;
}

/** Throws when the element does not say which input it belongs to, or holds no condition. */
function parseScanCondition(element: Element): ScanCondition {
  const field = element.getAttribute('field');
  if (field === null) throw new Error('Missing attribute <field>');
  const condition = element.textContent?.trim();
  if (!condition) throw new Error('Condition not inside CDATA or invalid condition');
  return { field, condition };
}

/**
 * The scan inputs of a form:
 * `<SCAN kind="" actions="">
 * <INPUT field="" label="" kind="" mode="" optional="Y" table="" lookupField="" returnField="" returnColumn=""/>
 * <CONDITION field=""><![CDATA[…]]></CONDITION><MAPPING_SCAN>lot</MAPPING_SCAN></SCAN>`
 */
export function readScanMetadata(text: string): ScanMetadata {
  const root = parseXml(text);
  const steps = [...root.getElementsByTagName('INPUT')].map((input): ScanStep => {
    const attribute = (name: string, otherwise = '') => input.getAttribute(name) ?? otherwise;
    return {
      field: attribute('field'),
      label: attribute('label'),
      kind: attribute('kind', 'plain') as ScanStep['kind'],
      mode: attribute('mode', 'entry') as ScanStep['mode'],
      optional: attribute('optional') === 'Y',
      lookup: {
        table: attribute('table'),
        field: attribute('lookupField'),
        returnField: attribute('returnField'),
        returnColumn: attribute('returnColumn', attribute('field')),
      },
    };
  });
  const conditions = [...root.getElementsByTagName('CONDITION')].map(parseScanCondition);
  const mapping = [...root.getElementsByTagName('MAPPING_SCAN')].map((element) => element.textContent!.trim());
  const { documentElement: scan } = root;
  const [kind, actions] = ['kind', 'actions'].map((name) => scan.getAttribute(name) ?? '') as [string, string];
  return { steps, conditions, mapping, kind, actions };
}

/** Settings for reading a weighing machine. */
export interface WeighingSettings {
  /** Address of the machine's reading. */
  dataUrl: string;
  /** Stands between the parts of a reading. */
  separator: string;
  /** Shown in front of the weight. */
  label: string;
}

/** `RIAWizardHandlerServlet?ACTION=GET_WEIGH_METADATA&mc_code=…` */
export const writeWeighingSettings = ({ dataUrl, separator, label }: WeighingSettings): string => {
  const settings = { WEIGHING_DATA_URL: dataUrl, RESPONSE_SEP: separator, WEIGH_DISP_LABEL: label };
  return `<Root>${Object.entries(settings)
    .map(([name, text]) => xmlElement(name, {}, text))
    .join('')}</Root>`;
};

export function readWeighingSettings(text: string): WeighingSettings {
  const root = parseXml(text);
  return {
    dataUrl: getValueByTagName(root, 'WEIGHING_DATA_URL'),
    separator: getValueByTagName(root, 'RESPONSE_SEP'),
    label: getValueByTagName(root, 'WEIGH_DISP_LABEL'),
  };
}

/**
 * A machine's reading: parts NAME=VALUE, the weight first; a part without a name is the weight itself.
 * "NET=12.350;UNIT=kg" with the separator ";", for instance.
 */
export function readWeighingData(text: string, separator: string): Map<string, string> {
  const parts = (separator ? text.split(separator) : [text]).filter((part) => part.trim());
  return new Map(
    parts.map((part) => {
      const at = part.indexOf('=');
      return [at < 0 ? 'WEIGHT' : part.slice(0, at).trim(), part.slice(at + 1).trim()];
    }),
  );
}
