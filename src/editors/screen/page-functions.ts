import { messageOf, pageScriptNews, VeltoGlobal, writeLog } from '../../base/index.ts';
import { readFieldId, writeFieldId } from '../../contract/index.ts';
import type { EditorScreen } from '../interfaces/index.ts';

type PageFunction = ((...values: unknown[]) => unknown) | undefined;
const pageWindow = window as unknown as Record<string, PageFunction>;

const fieldIdOf = (element: Element | null) => element?.getAttribute('fieldId') ?? '';

/** Ending of the id of a map in a popup. The field's id stands before it. */
const popupMap = '.popupmap';

/**
 * Puts the values of toggles and maps that page scripts have drawn into the open editor. A toggle names its field; a
 * map stands in an element with the field's id. Returns a function that stops this.
 */
export function followPageScripts(screen: EditorScreen): () => void {
  const setValue = (fieldId: string, value: string) => {
    if (VeltoGlobal.getInstance().currentScreen === screen && readFieldId(fieldId))
      pageWindow.setFldData?.(fieldId, value);
  };
  const stops = [
    pageScriptNews.on('toggle', ({ value, title }) =>
      setValue(readFieldId(title) ? title : writeFieldId({ ...screen.transaction.pages.current, name: title }), value),
    ),
    pageScriptNews.on('latlong', (value) => {
      const map = [...document.querySelectorAll(`[id$="${popupMap}"]`)].at(-1);
      if (map) setValue(map.id.slice(0, -popupMap.length), String(value));
    }),
  ];
  return () => stops.forEach((stop) => stop());
}

/** Functions by which page scripts, and the formats that they draw, read and change the open editor. */
export function createPageFunctions(screen: EditorScreen): Record<string, PageFunction> {
  /** Markup of the fields that scripts draw, as they pass it to `setHtml`. The key for "vitals" is "vitals.html". */
  const drawn = new Map<string, string>();
  const nameOf = (element: Element | null) => `${readFieldId(fieldIdOf(element))?.name}.html`;

  const getFldData = (fieldId: string) => screen.transaction.fields.get(fieldId);
  const setFldData = (fieldId: string, value: string) => {
    screen.transaction.fields.fill({ [fieldId]: value });
    void screen.transaction.fields.itemChange(fieldId);
  };
  return {
    getFldData,
    setFldData,
    setElemValue: (name: string, value: string) => setFldData(writeFieldId({ formNo: 1, domId: 1, name }), value),
    openPophelpFromJs(name: string) {
      const field = document.getElementById(writeFieldId({ ...screen.transaction.pages.current, name }));
      field?.parentElement?.querySelector<HTMLElement>('.pophelpImg-Editor')?.click();
    },
    closeEditorInMobile: () => screen.leave(),
    setHtml: (html: string) => void drawn.set(nameOf(document.activeElement), html),
    /** Called when the user has changed an input in such a field. The script's `getValue` returns the field's value. */
    myfunction(value: string, elementId: string) {
      const element = document.getElementById(elementId);
      const html = drawn.get(nameOf(element));
      const newValue = pageWindow.getValue?.(html, value, elementId, element?.getAttribute('format'));
      if (element) setFldData(fieldIdOf(element), String(newValue ?? ''));
    },
    /** Adds rows that another page has put together for a form. */
    setClipBoardData: (formNo: string | number, data: string) => screen.transaction.rows.paste(Number(formNo), data),
    setValueToItemCodeFields(elementId: string, value: string) {
      try {
        const element = document.getElementById(elementId) as HTMLInputElement | null;
        if (!element) return;
        element.value = value;
        setFldData(fieldIdOf(element), value);
        element.focus();
      } catch (error) {
        writeLog(`Exception inside setValueToItemCodeFields [[${messageOf(error)}`);
      }
    },
    /** Shows the message of a wrong field beside its mark. `displayNoneInCompact` hides it again. */
    displayMessageInCompact(anchor: HTMLElement, tooltip: HTMLElement) {
      tooltip.hidden = false;
      tooltip.style.left = `${anchor.offsetLeft - 16}px`;
    },
    displayNoneInCompact: (_: HTMLElement, tooltip: HTMLElement) => void (tooltip.hidden = true),
  } as Record<string, PageFunction>;
}
