/** The name of a value or an object as a title: "Invoice no" for "invoice_no". */
export function titleOf(name: string): string {
  const words = name.replaceAll('_', ' ').trim();
  return words.charAt(0).toUpperCase() + words.slice(1);
}
