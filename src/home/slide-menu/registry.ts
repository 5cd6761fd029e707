/** Popups that stay open over several screens. The slide menu's key is the user id and the application: "MAYA-SFA". */
export const slidePopups = new Map<string, { hide(): void }>();
