/**
 * Moves the focus to the same field of the line above (-1) or below (1). Lines in which the field cannot be edited are
 * skipped. The id of a field ends in its line and its name: "Detail2.3.quantity".
 */
export function moveFocus(event: Event, step: 1 | -1): void {
  const field = event.target as Element;
  const [, form, line, name] = /^(detail\.?2\.)(\d+)\.(.+)$/i.exec(field.id) ?? [];
  if (!line || !field.matches('input')) return;
  const findField = (lineNumber: number) => document.getElementById(`${form}${lineNumber}.${name}`);
  for (let target = Number(line) + step, next = findField(target); next; next = findField((target += step))) {
    if (!next.matches('input') || !next.checkVisibility()) continue;
    event.preventDefault();
    return next.focus();
  }
}
