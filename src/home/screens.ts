import type { MenuEntry } from '../contract/index.ts';
import type { ObjectStart } from '../objects/index.ts';

declare module '../base/screens.ts' {
  interface Screens {
    /** The start panel of an application. A path leads on from there. */
    startPanel: [title: string, path?: string, argument?: string];
    /** The part of the app that the user has opened last. */
    home: [];
    /** The screen that a path names: a part of the app, an item in it, or an object. */
    redirect: [path: string, argument?: string];
    favourites: [title: string];
    /** The entries that wait for the user's signature. A reference id opens its entry. */
    inbox: [title: string, refId?: string];
    explorer: [title: string, path?: string];
    /** An object's screen. The entry's type decides which one opens. */
    object: [entry: MenuEntry, start?: ObjectStart];
    /** An object that the native shell or a page around the app has opened. Home leads to the dashboard from there. */
    visit: [screen: 'object' | 'feed' | 'editor', entry: MenuEntry, start?: ObjectStart];
    feed: [entry: MenuEntry, start?: ObjectStart];
    page: [entry: MenuEntry, start?: ObjectStart];
    /** The transactions that a record is linked to. */
    transactionFlow: [objName: string, refId: string];
    sync: [];
    /** The assistant, with a request or a text for `readAssistantStart`. For a voice command it listens at once. */
    assistant: [argument: string, isVoiceCommand?: boolean];
  }
}
