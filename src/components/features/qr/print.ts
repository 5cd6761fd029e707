/** Shells of phones print nothing. */
export const canPrint = (): boolean => !('_getHostURL' in window);

/** Prints one part of the page. */
export function printArea(area: HTMLElement): void {
  const frame = document.createElement('iframe');
  frame.style.cssText = 'position: fixed; width: 0; height: 0; border: 0';
  document.body.append(frame);
  const { contentWindow, contentDocument } = frame;
  contentDocument!.body.append(contentDocument!.importNode(area, true));
  contentWindow!.addEventListener('afterprint', () => frame.remove());
  contentWindow!.print();
}
