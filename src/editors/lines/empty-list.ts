/*
 * Words the notice for an empty form, with a fixed text for the tax form and an invitation to add
 * a row only where the transaction can be changed.
 */
import { taxForm } from '../../objects/index.ts';
import type { OpenTransaction } from '../transaction/index.ts';

/**
 * Turns "ORDER ITEMS" into "Order items".
 */
const inSentence = (text: string) => text.charAt(0).toUpperCase() + text.slice(1).toLowerCase();

/** The text that shows in a form without rows. */
export function describeEmptyList({ details, objName, start, pages, isReadOnly }: OpenTransaction): string {
  const { formNo } = pages.current;
  if (formNo === taxForm) return `There is no entries done in Tax Calculation for '${objName}'.`;
  // The defaults cover a form without details, while `||` below also passes over an empty title.
  const { title = '', formName = '' } = details.getForm(formNo) ?? {};
  const form = inSentence(title || formName);
  const owner = start.entry.title || details.object?.title || inSentence(objName);
  const invitation = isReadOnly ? '' : ` Add a new '${form}'.`;
  return `There is no entries done in '${form}' for '${owner}'.${invitation}`;
}
