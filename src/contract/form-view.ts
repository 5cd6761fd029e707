/**
 * How the rows of a form are listed. It comes from three attributes of the form: `selectionMode` is "S" if rows are
 * chosen in the list itself, `defaultView` is the filter that the list begins with, and `formViewOpts` holds further
 * options as "name=value", joined by ";":
 *
 *   group=item_group   rows stand in group boxes, by the values of this column
 *   across=unit        those of a group stand side by side, by the values of this one
 *   columns=3~2        cards stand in three columns (the rows behind "~" are not used)
 *   rows=open          the fields of a row show when it is opened in its place
 *   rows=cells         on a wide screen, the rows are a table whose cells are typed into
 *   required=Y         a row of the form above is not complete without a row of this sub-form
 */
export interface FormView {
  isSelection: boolean;
  /** "A" all rows, "S" those that are chosen, "U" the others. */
  filter: 'A' | 'S' | 'U';
  group: string;
  across: string;
  /** 0 for one card a line. */
  columns: number;
  opensRows: boolean;
  hasCells: boolean;
  isRequired: boolean;
}

/** Attributes of a form (`ObjFormDetails`) that tell how its rows are listed. */
interface FormViewTexts {
  selectionMode: string;
  defaultView: string;
  formViewOpts: string;
}

export function readFormView({ selectionMode, defaultView, formViewOpts }: FormViewTexts): FormView {
  const options = new Map(
    formViewOpts.split(';').map((option): [string, string] => {
      const at = option.indexOf('=');
      return [option.slice(0, at).trim(), option.slice(at + 1).trim()];
    }),
  );
  const optionOf = (name: string) => options.get(name) ?? '';
  const filter = defaultView.trim().toUpperCase();
  return {
    isSelection: selectionMode.trim().toUpperCase() === 'S',
    filter: filter === 'S' || filter === 'U' ? filter : 'A',
    group: optionOf('group'),
    across: optionOf('across'),
    columns: Math.max(0, parseInt(optionOf('columns'), 10) || 0),
    opensRows: optionOf('rows') === 'open',
    hasCells: optionOf('rows') === 'cells',
    isRequired: optionOf('required').toUpperCase() === 'Y',
  };
}
