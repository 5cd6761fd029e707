import type { ApplicationEntry, SiteEntry } from '../contract/index.ts';

declare module '../base/screens.ts' {
  interface Screens {
    /**
     * "Login:True" in a page that the server hosts, else "Login:False"; then perhaps ":#New" or ":#Edit", to add a
     * stored connection or change one; then perhaps "%" and a start key. That is the key of the screen that opens after
     * the sign-in, in place of the start panel.
     */
    login: [marker: string];
    /** The stored connections, by their keys. */
    connections: [title: string, keys: string[], startKey?: string];
    oneTimePassword: [startKey?: string];
    changeApplication: [application: ApplicationEntry];
    changeSite: [site: SiteEntry];
  }
}
