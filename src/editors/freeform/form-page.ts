import { taxDetails, type FormField, type FormLayout, type LayoutElement } from '../../contract/index.ts';
import { h, onLongPress, Panel, Widget } from '../../kit/index.ts';
import { VeltoGroupBox, type FieldHost, type InputField } from '../../widgets/index.ts';
import type { FormPage } from '../interfaces/index.ts';
import type { OpenTransaction } from '../transaction/index.ts';
import { resizeMainContentPanel } from './columns.ts';
import { FieldController } from './field-controller.ts';
import './freeform.css';
import type { RowOwner } from './inputs.ts';
import { offerPanelOptions } from './panel-options.ts';

interface Section {
  box?: LayoutElement<'GroupBox'>;
  fields: FormField[];
}

/** Visible fields in the order of the layout. The fields of a group box stand together, in the place of the first. */
function sectionsOf({ fields, groupBoxes }: FormLayout): Section[] {
  const sections: Section[] = [];
  for (const field of fields.filter(({ visible }) => visible)) {
    const box = groupBoxes.find(({ name }) => name === field.groupBox);
    let section = box ? sections.find((other) => other.box === box) : sections.at(-1);
    if (!section || section.box !== box) sections.push((section = { box, fields: [] }));
    section.fields.push(field);
  }
  return sections;
}

/** The page of a form's row: its fields with their labels, in groups where the layout has some. */
export class FreeFormPage extends Panel<HTMLFormElement> implements FormPage, RowOwner {
  readonly host: FieldHost;
  private readonly fields: FieldController;
  private readonly boxes: VeltoGroupBox[] = [];

  constructor(
    readonly transaction: OpenTransaction,
    readonly formNo: number,
    readonly domId: number,
  ) {
    // Within a form, a phone's keyboard leads from field to field.
    super(
      h('form', {
        id: `main-flow-container_${transaction.objName.trim()}`,
        class: `main-flowpanel-container ${transaction.isReadOnly ? 'viewed' : ''}`,
        novalidate: true,
        autocomplete: 'off',
      }),
    );
    this.host = transaction.fields.hostOf(formNo);
    this.fields = new FieldController(this);
    this.element.addEventListener('submit', (event) => event.preventDefault());
    const layout = transaction.details.getLayout(formNo);
    for (const section of layout ? sectionsOf(layout) : []) this.addSection(section);
    this.followWidth();
  }

  /**
   * Adapts the columns to the width of the page. The observed element has no height, because the columns change that.
   */
  private followWidth(): void {
    const ruler = this.element.appendChild(h('div'));
    const observer = new ResizeObserver(() => resizeMainContentPanel(this.element, this.boxes.length > 0));
    observer.observe(ruler);
    this.onDispose(() => observer.disconnect());
  }

  private addSection({ box, fields }: Section): void {
    const area = new Panel(h('div', { class: 'form-fields' }));
    for (const field of fields) area.add(this.fields.create(field));
    if (!box) {
      this.add(new Panel(h('div', { class: 'groupContainer' }))).add(area);
      return;
    }
    const group = this.add(
      new VeltoGroupBox({ label: box.title, content: area, containerId: this.transaction.objName }),
    );
    group.open = box.open !== 'N';
    if (fields.some(({ name }) => taxDetails.includes(name))) void this.openByPreference(group);
    this.boxes.push(group);
    const header = new Widget(group.element.querySelector<HTMLElement>('.groupHeader')!);
    onLongPress(header, () => offerPanelOptions(this.boxes, group, header.element));
    this.onDispose(() => header.dispose());
  }

  /** Opens the tax details if the user's preference says so. */
  private async openByPreference(group: VeltoGroupBox): Promise<void> {
    group.open = false;
    const isOpen = await this.transaction.taxes.showsDetails();
    // The user may have opened it meanwhile.
    if (isOpen && !group.disposed) group.open = true;
  }

  focusFirst(): void {
    this.fields.focusFirst();
  }
  check(): boolean {
    return this.fields.check();
  }

  /** Scrolls to the input. A closed group box around it opens. */
  reveal({ element }: InputField): void {
    const box = this.boxes.find((other) => other.element.contains(element));
    if (box && !box.open) box.open = true;
    element.scrollIntoView({ block: 'center' });
  }
}
