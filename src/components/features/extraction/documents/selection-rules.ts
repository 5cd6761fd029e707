import { Injectable, signal } from '@angular/core';
import { messageOf } from '../../../../base/index.ts';
import {
  expectNoRefusal,
  extractionServlet,
  type ExtractionTemplate,
  type SelectedText,
  type SelectionRecord,
} from '../../../../contract/index.ts';
import { page } from '../../../core/page.ts';

/**
 * Returns the part of a document's name that names the company: up to the first blank, or without a blank up to the
 * last dot.
 */
export function templateNameOf(docName: string): string {
  const end = docName.includes(' ') ? docName.indexOf(' ') : docName.lastIndexOf('.');
  return docName.slice(0, Math.max(0, end));
}

const escapeExpression = (text: string) => text.replace(/[\\^$.*+?()[\]{}|]/g, '\\$&');

/**
 * Returns the rule that finds the value behind a label. Null without a field, or if the label ends in no ":" or ".".
 */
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
 * Learns from the user's selections where the values stand in a company's documents. The rules are stored as a
 * template, whose name is the first part of the document's name.
 */
@Injectable()
export class SelectionRules {
  /** Learnt rules, at most one for each field. */
  private addSelectionLogArr: readonly SelectionRecord[] = [];
  private template = '';
  private hasUnsaved = false;
  /** Message for the user: whether the last rule was stored. */
  readonly notice = signal('');

  /** Starts with a document. Rules are kept only if the earlier document was of the same company. */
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

  /** Replaces the rule of the same field. Returns false if there is none. */
  private updatePresentSelectionLog(record: SelectionRecord): boolean {
    const field = record.regularExpLabel.trim();
    const isSame = ({ regularExpLabel }: SelectionRecord) => regularExpLabel.trim() === field;
    const hasRule = this.addSelectionLogArr.some(isSame);
    this.addSelectionLogArr = this.addSelectionLogArr.map((one) =>
      isSame(one) ? { ...record, labelOnFile: one.labelOnFile } : one,
    );
    return hasRule;
  }

  /** Stores changed rules that are not stored yet. */
  async storeChanges(): Promise<void> {
    if (this.hasUnsaved) await this.SaveOrUpdateYML();
  }

  /** Stores the rules as the company's template, which the suite keeps in the format YML. */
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
      expectNoRefusal(answer);
      if (this.addSelectionLogArr === addSelectionLogArr) this.hasUnsaved = false;
      this.notice.set('YML updated successfuly'); // the suite's own spelling
    } catch (error) {
      this.notice.set(`YML updated failed. ${messageOf(error)}`);
    }
  }
}
