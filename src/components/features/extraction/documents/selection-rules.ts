import { Injectable, signal } from '@angular/core';
import { messageOf } from '../../../../base/index.ts';
import {
  extractionServlet,
  type ExtractionTemplate,
  type SelectedText,
  type SelectionRecord,
} from '../../../../contract/index.ts';
import { page } from '../../../core/page.ts';

/** Beginning of a document's name, which those of one company have in common: up to a blank, or else the last dot. */
export function templateNameOf(docName: string): string {
  const end = docName.includes(' ') ? docName.indexOf(' ') : docName.lastIndexOf('.');
  return docName.slice(0, Math.max(0, end));
}

const escapeExpression = (text: string) => text.replace(/[\\^$.*+?()[\]{}|]/g, '\\$&');

/** The rule that finds the value behind a label. There is none without a field, or for a label without a separator. */
export function getRegularExp(selection: SelectedText, keyField: string): SelectionRecord | null {
  const label = selection.Label.trim().replace(/\s+/g, ' ');
  const separator = label.endsWith('.') ? '.' : ':';
  if (!keyField || !label.endsWith(separator)) return null;
  const labelOnFile = label.slice(0, -1).trimEnd();
  if (!labelOnFile) return null;
  const value = selection.all_text_val.includes(' ') ? '([\\S \\S]+)' : '(\\S+)';
  return {
    ...selection,
    regularExp: `${escapeExpression(labelOnFile)}\\s*${escapeExpression(separator)}\\s*${value}`,
    regularExpLabel: keyField,
    labelOnFile,
  };
}

/**
 * Learns from the texts that the user selects where a value stands in the documents of one company. The rules belong to
 * a template, which the document's name tells.
 */
@Injectable()
export class SelectionRules {
  /** Rules that were learnt, at most one for a field. */
  private addSelectionLogArr: readonly SelectionRecord[] = [];
  private template = '';
  private hasUnsaved = false;
  /** The outcome of the last rule, in words for the user. */
  readonly notice = signal('');

  /** Documents of another company start without rules. */
  begin(docName: string): void {
    const template = templateNameOf(docName);
    if (!template || template !== this.template) this.addSelectionLogArr = [];
    this.template = template;
    this.hasUnsaved = false;
    this.notice.set('');
  }

  /** Learns a rule from a selection. A rule for a new field is stored at once, a changed one with the next. */
  async selectionLogs(selection: SelectedText, keyField: string): Promise<void> {
    this.notice.set('');
    const record = getRegularExp(selection, keyField);
    if (!record) return;
    this.hasUnsaved = true;
    if (this.updatePresentSelectionLog(record)) return;
    this.addSelectionLogArr = [...this.addSelectionLogArr, record];
    await this.SaveOrUpdateYML();
  }

  private updatePresentSelectionLog(record: SelectionRecord): boolean {
    const field = record.regularExpLabel.trim();
    const isSame = ({ regularExpLabel }: SelectionRecord) => regularExpLabel.trim() === field;
    const isKnown = this.addSelectionLogArr.some(isSame);
    this.addSelectionLogArr = this.addSelectionLogArr.map((one) =>
      isSame(one) ? { ...record, labelOnFile: one.labelOnFile } : one,
    );
    return isKnown;
  }

  /** Stores rules that were changed since. */
  async storeChanges(): Promise<void> {
    if (this.hasUnsaved) await this.SaveOrUpdateYML();
  }

  async SaveOrUpdateYML(): Promise<void> {
    const { template, addSelectionLogArr } = this;
    if (!addSelectionLogArr.length) return this.notice.set('There is no selection to update.');
    const record: ExtractionTemplate = {
      fileName: template,
      issuer: template,
      keywords: template,
      fields: [...addSelectionLogArr],
    };
    try {
      const answer = await page.askSuite({
        servlet: extractionServlet,
        query: { ACTION: 'SAVE_YML_TEMPLATE' },
        json: record,
        isRepeatable: true,
        quiet: true,
      });
      if (answer.trim() === 'false') throw new Error('The server has refused it.');
      if (this.addSelectionLogArr === addSelectionLogArr) this.hasUnsaved = false;
      this.notice.set('YML updated successfuly'); // the suite's own spelling
    } catch (error) {
      this.notice.set(`YML updated failed. ${messageOf(error)}`);
    }
  }
}
