/**
 * How the rows of a form are listed, as its record tells: `selectionMode` is "S" where rows are chosen in the list
 * itself, `defaultView` the filter that the list begins with, and `formViewOpts` holds what is told beyond that, as
 * "name=value" joined by ";":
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

interface Told {
  selectionMode: string;
  defaultView: string;
  formViewOpts: string;
}

export function readFormView({ selectionMode, defaultView, formViewOpts }: Told): FormView {
  const options = new Map(
    formViewOpts.split(';').map((option): [string, string] => {
      const at = option.indexOf('=');
      return [option.slice(0, at).trim(), option.slice(at + 1).trim()];
    }),
  );
  const told = (name: string) => options.get(name) ?? '';
  const filter = defaultView.trim().toUpperCase();
  return {
    isSelection: selectionMode.trim().toUpperCase() === 'S',
    filter: filter === 'S' || filter === 'U' ? filter : 'A',
    group: told('group'),
    across: told('across'),
    columns: Math.max(0, parseInt(told('columns'), 10) || 0),
    opensRows: told('rows') === 'open',
    hasCells: told('rows') === 'cells',
    isRequired: told('required').toUpperCase() === 'Y',
  };
}
