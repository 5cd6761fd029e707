/** Popups that stand over several screens, by a key: the slide menu under "MAYA-SFA", user id and application. */
export const slidePopups = new Map<string, { hide(): void }>();
