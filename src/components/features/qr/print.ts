/** Whether the page can be printed. The shell of a phone, which gives its pages the function below, cannot print. */
export const canPrint = (): boolean => !('_getHostURL' in window);

/** Prints one part of the page: its pictures, with the words below them, side by side. */
export async function printArea(area: HTMLElement): Promise<void> {
  const frame = document.createElement('iframe');
  frame.style.cssText = 'position: fixed; width: 0; height: 0; border: 0';
  document.body.append(frame);
  const { contentWindow, contentDocument } = frame;
  const copy = contentDocument!.importNode(area, true);
  copy.style.cssText = 'display: flex; flex-wrap: wrap; gap: 8mm; font-family: sans-serif';
  contentDocument!.body.append(copy);
  await Promise.allSettled([...copy.querySelectorAll('img')].map((picture) => picture.decode()));
  contentWindow!.addEventListener('afterprint', () => frame.remove());
  contentWindow!.print();
}
