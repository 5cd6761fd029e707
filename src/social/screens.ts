import type { MenuEntry } from '../contract/index.ts';
import type { ObjectStart } from '../objects/index.ts';

/** A group of the collaboration or somebody's space, and documents to share in it. */
export interface SocialTarget {
  group: string;
  documentIds: string[];
  fileNames: string[];
}

declare module '../base/screens.ts' {
  interface Screens {
    /** Groups, circles and the user's own space. */
    social: [title: string, target?: SocialTarget];
    /** The suite's messages to the user. */
    notificationLog: [entry: MenuEntry, start?: ObjectStart];
    /** The posts and documents that the user has shared with others. */
    notifications: [entry: MenuEntry, start?: ObjectStart];
  }
}
