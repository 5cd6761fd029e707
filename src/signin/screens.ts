import type { ApplicationEntry, SiteEntry } from '../contract/index.ts';

declare module '../base/screens.ts' {
  interface Screens {
    /** "Login:True" or "Login:False", then perhaps ":#New" or ":#Edit", then perhaps "%" and a start key. */
    login: [marker: string];
    /** The stored connections, by their keys. */
    connections: [title: string, keys: string[], startKey?: string];
    oneTimePassword: [startKey?: string];
    changeApplication: [application: ApplicationEntry];
    changeSite: [site: SiteEntry];
  }
}
