/**
 * Texts and calls between a native shell and the page. The shell sets texts on the page and calls functions of its
 * window, which `src/app/native-start/entries.ts` lists.
 */

const textsOf = (value: unknown): Record<string, string> =>
  Object.fromEntries(
    Object.entries((value ?? {}) as Record<string, unknown>).map(([name, text]) => [name, String(text ?? '').trim()]),
  );

/** Reads the JSON object of texts that a call of the shell carries. Any other JSON value has no texts. */
export const readTexts = (json: string): Record<string, string> => textsOf(JSON.parse(json));

/**
 * Reads the values by column with which the shell opens a list or an editor, `{"cust_code": "C1001"}`. A list is
 * searched for them, and a new transaction gets them. Any other text than a JSON object holds no values.
 */
export const readStartData = (text: string): Record<string, string> =>
  text.trim().startsWith('{') ? readTexts(text) : {};

/**
 * Texts that the shell sets on the window's `NATIVE` before it calls `openNativeApplication`. Each text opens a screen,
 * once. Settled is their content:
 *
 *   JSONDATA                `{"OBJ_NAME": "sales_order", "OBJ_TYPE": "T", "TITLE": "Orders", "START_DATA": "{…}"}`, an
 *                           object, of which the name is enough; or a request to the assistant,
 *                           `{"IS_TESSEL_ASSISTANT": "true", "REQUEST": "…"}`
 *   DASHBOARD.JSONDATA      `{"PAGE": "2"}`, a page of the dashboard
 *   DASHBOARD.ANG_JSONDATA  `{"NAME": "sales", "TITLE": "Sales"}`, a dashboard of the component bundle
 */
export interface NativeHandOver {
  JSONDATA?: string;
  DASHBOARD?: {
    JSONDATA?: string;
    /** The page sets it when it opens `JSONDATA`. It opens the next one only after the shell has set it to false. */
    IS_DATAMODEL_LOADED?: boolean;
    ANG_JSONDATA?: string;
  };
  /** Whether the shell hosts the page. On Android, false means that it does. */
  ISNATIVE?: boolean;
  openTesselAssistant?(json: string): Promise<void>;
}

/** A button or the title of the shell's header bar. */
export interface HeaderEntry {
  TITLE: string;
  /** Function of the window that the shell calls when the button is pressed. */
  JS_FUNCTION: string;
  /** "true": the button works as the shell's own Back. */
  IS_NATIVE_BACK: 'true' | 'false';
  IS_HIDE: 'true' | 'false';
}

/** The header bar that the shell shows in place of the page's own: JSON text with one entry on each side. */
export type NativeHeader = Record<'left' | 'center' | 'right', [HeaderEntry]>;
