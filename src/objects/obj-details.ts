import { perSession } from '../base/index.ts';
import {
  readFormLayout,
  readFormView,
  readObjectDetails,
  splitKey,
  taxLineForm,
  type ActionInfoBean,
  type FormField,
  type FormLayout,
  type FormView,
  type ItemChangeField,
  type LinkActionInfoBean,
  type ObjectAnswer,
  type ObjectRecord,
  type ObjFormDetails,
  type ObjMenuInfo,
  type PophelpMetadata,
  type RowValues,
} from '../contract/index.ts';
import { registerObjectDetails } from '../offline/index.ts';

/** Form number of the tax lines, which every object shares. */
export const taxForm = -1;

/** A part of the line above a form: a column's value, with or without a label. */
export interface KeyInfoPart {
  label: string;
  column: string;
}

/** Details by object name. Each session has its own, because they hold the user's rights. */
const detailsByObject = perSession(() => {
  registerObjectDetails((objName) => {
    const { object, forms } = ObjDetails.of(objName);
    return object && { object, forms };
  });
  return new Map<string, ObjDetails>();
});

/** A map whose keys are names that servers write in different letter cases. */
class MapByName<Value> {
  private readonly values = new Map<string, Value>();

  get size(): number {
    return this.values.size;
  }
  get(name: string): Value | undefined {
    return this.values.get(name.toLowerCase());
  }
  has(name: string): boolean {
    return this.values.has(name.toLowerCase());
  }
  set(name: string, value: Value): void {
    this.values.set(name.toLowerCase(), value);
  }
}

/** Details of an object and its forms. All screens share them, except for open editors, which have their own. */
export class ObjDetails {
  static of(objName: string): ObjDetails {
    let details = detailsByObject().get(objName);
    if (!details) detailsByObject().set(objName, (details = new ObjDetails(objName)));
    return details;
  }

  menuInfo: ObjMenuInfo | null = null;
  /** Lookups by field name, in any letter case. */
  readonly pophelps = new MapByName<PophelpMetadata>();
  /** Fields whose change the server wants to hear at once; null until their list has come. */
  itemChanges: ItemChangeField[] | null = null;
  /** Number that grows whenever the object's details have changed. */
  revision = 0;
  private answer: ObjectAnswer | null = null;
  private readonly layouts = new Map<number, FormLayout>();

  private constructor(
    readonly objName: string,
    private readonly layoutKeys = new Map<number, string[]>(),
  ) {}

  /** Creates the details of an editor, which no later answer changes. It finds records by the same keys as the feed. */
  static createOwn(objName: string): ObjDetails {
    return new ObjDetails(objName, ObjDetails.of(objName).layoutKeys);
  }

  /** Reads the server's answer about the object, its forms, actions and links. */
  setDetails(text: string): void {
    const answer = readObjectDetails(text);
    if (JSON.stringify(answer) !== JSON.stringify(this.answer)) this.revision++;
    this.answer = answer;
  }

  /** Adds lookups. A field's lookup that belongs to the object counts before one that all objects share ("X"). */
  createActionWrapper(definitions: PophelpMetadata[]): void {
    for (const definition of definitions) {
      const earlier = this.pophelps.get(definition.fieldName);
      const isShared = ({ modName }: PophelpMetadata) => modName.toUpperCase() === 'X';
      if (!earlier || (isShared(earlier) && !isShared(definition))) this.pophelps.set(definition.fieldName, definition);
    }
  }

  /**
   * Sets the layout of a form. A feed and an editor each load one, and they may differ. The key columns of the first
   * stay, so that both find a record by the same key.
   */
  setLayout(formNo: number, text: string): void {
    const layout = readFormLayout(text);
    this.layouts.set(formNo, layout);
    if (!this.layoutKeys.has(formNo)) this.layoutKeys.set(formNo, layout.keyFields);
  }

  /** Null until `setDetails` was called. */
  get object(): ObjectRecord | null {
    return this.answer?.object ?? null;
  }
  get forms(): ObjFormDetails[] {
    return this.answer?.forms ?? [];
  }
  /** Columns of the object's key. */
  get keyFields(): string[] {
    return (this.object?.keyFields ?? '').split(',').filter(Boolean);
  }
  getForm(formNo: number): ObjFormDetails | undefined {
    return formNo === taxForm ? taxLineForm : this.forms.find(({ no }) => Number(no) === formNo);
  }
  /** How the form is drawn, as `scrFlag`: "F" free form, also for an unknown form, "T" table, "C" cards. */
  getTabType(formNo: number): string {
    return this.getForm(formNo)?.scrFlag || 'F';
  }
  /** How the rows of a form are listed. */
  getView(formNo: number): FormView {
    return readFormView({ selectionMode: '', defaultView: '', formViewOpts: '', ...this.getForm(formNo) });
  }
  getLayout(formNo: number): FormLayout | undefined {
    return this.layouts.get(formNo);
  }
  getField(formNo: number, name: string): FormField | undefined {
    return this.layouts.get(formNo)?.fields.find((field) => field.name === name);
  }
  /** Options of a list, code to text. */
  getOptions(formNo: number, column: string): FormField['options'] {
    return this.getField(formNo, column)?.options ?? null;
  }
  /** Columns of a form's key, as the object's details name them, or else its first layout. */
  getKeyColumns(formNo: number): string[] {
    const columns = splitKey(this.getForm(formNo)?.tranIdCol ?? '');
    return columns.length ? columns : (this.layoutKeys.get(formNo) ?? []);
  }
  /** Reads the line above a form from a text such as "Order{order_no},customer". */
  getKeyInfo(formNo: number): KeyInfoPart[] {
    const columns = (this.getForm(formNo)?.keyInfo ?? '').split(',').flatMap(splitKey);
    return columns.map((part) => {
      const [, label = '', column = part] = /^([^{]*)\{([^}]*)\}/.exec(part) ?? [];
      return { label: label.trim(), column: column.trim() };
    });
  }

  /** Whether the user has at least one of the rights, given by their letters. */
  may(...letters: string[]): boolean {
    const rights = this.object?.rights ?? '';
    return ['*', ...letters].some((letter) => rights.includes(letter));
  }
  hasItemChange(formNo: number, fieldName: string): boolean {
    return (this.itemChanges ?? []).some(
      (change) => Number(change.formNo) === formNo && change.fieldName === fieldName,
    );
  }
  /** Actions of a form. Those with the number after the last form belong to the summary. */
  getActions(formNo: number): ActionInfoBean[] {
    return this.answer?.actions.filter(({ objContext }) => Number(objContext) === formNo) ?? [];
  }
  getLinks(formNo: number): LinkActionInfoBean[] {
    return this.answer?.links.filter((link) => Number(link.formNo) === formNo) ?? [];
  }
  /** How the user narrows the object's feed. */
  get search(): Pick<ObjectAnswer, 'columnInfo' | 'searchArguments' | 'savedFilters'> {
    return this.answer ?? { columnInfo: [], searchArguments: [], savedFilters: [] };
  }
  getMessage(id: string): string {
    return this.answer?.messages.get(id) ?? '';
  }

  /** Why a record that was confirmed, cancelled or closed stays as it is; the empty text when it may be edited. */
  getLockMessage(values: RowValues): string {
    const { confirmCol, confirmVal, cancelCol, cancelVal, closeCol, closeVal } = this.object!;
    const states = [
      [confirmCol, confirmVal, 'NOEDITC'],
      [cancelCol, cancelVal, 'NOEDITX'],
      [closeCol, closeVal, 'NOEDITL'],
    ] as const;
    const [, , id] = states.find(([column, value]) => value && values[column] === value) ?? [];
    return id ? this.getMessage(id) || 'This record can no longer be edited.' : '';
  }

  isSubForm(formNo: number): boolean {
    return this.getForm(formNo)?.formType === 'SP';
  }
  /** Number of the form that a sub-form belongs to. For a main form it is its own number. */
  getParentFormNo(formNo: number): number {
    return this.isSubForm(formNo) ? this.getParentFormNo(formNo - 1) : formNo;
  }
  /** Sub-forms that hang on the rows of a form. */
  getSubForms(formNo: number): number[] {
    const { parent, next } = this.getGroup(formNo) ?? { parent: 0, next: 0 };
    return this.forms.map(({ no }) => Number(no)).filter((no) => no > parent && no < next && this.isSubForm(no));
  }
  /** Number of the next main form; null after the last one, where the user finishes the transaction. */
  getNextForm(formNo: number): number | null {
    const next = this.getGroup(this.getParentFormNo(formNo))?.next ?? formNo + 1;
    return this.getForm(next) ? next : null;
  }
  getPreviousForm(formNo: number): number | null {
    const main = this.getParentFormNo(formNo);
    return main > 1 ? this.getParentFormNo(main - 1) : null;
  }
  /** Reads the form type "a:MP:b" of a form with sub-forms: a + 1 is the form itself, b the next main form. */
  private getGroup(formNo: number): { parent: number; next: number } | null {
    const [, before, next] = /^(\d+):MP:(\d+)$/.exec(this.getForm(formNo)?.formType ?? '') ?? [];
    return before && next ? { parent: Number(before) + 1, next: Number(next) } : null;
  }
}
