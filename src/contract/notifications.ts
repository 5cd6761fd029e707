import { parseXml, xmlElement } from '../base/index.ts';

/**
 * The notification log: `NotificationServlet` with `OBJ_NAME` and `OBJ_TYPE` "N". `GET_NOTIFICATION_LOG` gives
 * `<Root><Detail><msg_id>…</msg_id>…</Detail></Root>`. `UPDATE_NOTIFICATION_LOG_STATUS` takes notifications out of the
 * log: their `msgIds`, joined by ",". It answers "Success". Both are GETs.
 */
export const notificationServlet = 'NotificationServlet';

const names = ['msg_id', 'message', 'fromcode', 'user_name', 'msg_txt', 'redirect'] as const;

/**
 * `redirect` is the path of a part of the app ("SOC.G1" for a group, "SOC.MySpace:OMAR" for a user's space), or an
 * object's name with a record's key behind ":".
 */
export type VeltoNotification = Record<(typeof names)[number], string>;

export const writeNotifications = (notifications: readonly VeltoNotification[]): string => {
  const details = notifications.map((one) =>
    xmlElement('Detail', {}, { xml: names.map((name) => xmlElement(name, {}, one[name])).join('') }),
  );
  return `<Root>${details.join('')}</Root>`;
};

/** Reads the notifications of a log. An empty answer, or one in plain words, means that there are none. */
export const readNotifications = (text: string): VeltoNotification[] =>
  (text.trim().startsWith('<') ? [...parseXml(text).getElementsByTagName('Detail')] : []).map((detail) => {
    const values = new Map([...detail.children].map(({ tagName, textContent }) => [tagName, textContent ?? '']));
    return Object.fromEntries(names.map((name) => [name, values.get(name) ?? ''])) as VeltoNotification;
  });
