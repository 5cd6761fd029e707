import { Widget } from '../../kit/index.ts';

const zoneAttribute = 'drop_zone';

/** Accepts files that are dropped on an element. Elsewhere they are refused, because the browser would open them. */
export class DropZone extends Widget {
  constructor(element: HTMLElement, onFiles: (files: File[]) => void) {
    super(element);
    element.classList.add('animateDropZone');
    element.setAttribute(zoneAttribute, '');
    const colour = (name: string) => (element.style.backgroundColor = name);
    this.listen(element, 'dragover', (event) => {
      event.preventDefault();
      colour('lightgrey');
    });
    this.listen(element, 'dragleave', () => colour(''));
    this.listen(element, 'drop', (event) => {
      event.preventDefault();
      colour('');
      const { files, types } = event.dataTransfer ?? {};
      // A text or picture that is dragged within the page is no file.
      const isOther = types?.length && types[0] !== 'Files';
      if (files?.length && !isOther) onFiles([...files]);
    });
    for (const name of ['dragenter', 'dragover', 'drop'] as const) this.listen(window, name, refuseOutside);
  }
}

function refuseOutside(event: DragEvent): void {
  const { target, dataTransfer } = event;
  const isInside = target instanceof Element && target.closest(`[${zoneAttribute}]`);
  if (isInside || !dataTransfer?.types.includes('Files')) return;
  event.preventDefault();
  dataTransfer.dropEffect = 'none';
}
