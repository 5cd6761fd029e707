import type { HtmlTagDescriptor, Plugin, Rolldown } from 'vite';

/**
 * Puts the modules that every start needs into one file. Otherwise each small shared module would be a file of its own.
 */
export const startGroup: Rolldown.CodeSplittingGroup = {
  name: 'core',
  priority: 1,
  tags: ['$initial'],
  // The component bundle has a start of its own. What only that one needs at once is left out: dates, expressions
  // and their packages, for instance. The start pages themselves stay apart: in a shared file, each of them would start
  // the app for the other one as well.
  test: (id) =>
    !/pages.\w+\.(html|ts)|src.components|base.(dates|expressions)|node_modules.(@|date-fns|jsep|rxjs|tslib)/.test(id),
  includeDependenciesRecursively: false,
};

/** Folders with code that every user needs right after his sign-in, for the start panel and the menus. */
const sessionFolders = [
  'bridges/(bundle|native)',
  'contract',
  'formats/page',
  'home/(assistant|menu|navigation|object|slide-menu|sync)',
  'net',
  'objects',
  'offline',
  'plugins/(core|page)',
  'signin/(account|forms|steps|user)',
  'widgets/frame',
];
const inSessionFolder = new RegExp(`/src/(${sessionFolders.join('|')})/`);

/**
 * Puts the code of the start panel into one file. As a hundred small ones it would take seconds to come over a slow
 * line.
 */
export const sessionGroup: Rolldown.CodeSplittingGroup = {
  name: 'session',
  test: (id) => inSessionFolder.test(id.replaceAll('\\', '/')),
  includeDependenciesRecursively: false,
};

/** Puts the icons that several parts of the app show into one file. */
export const iconGroup: Rolldown.CodeSplittingGroup = { name: 'icons', test: /icon:mdi/, minShareCount: 2 };

/**
 * Puts the packages that most parts of the component bundle need into one file. As files of their own they would take
 * more room compressed, and twenty more requests.
 */
export const componentGroup: Rolldown.CodeSplittingGroup = {
  name: 'component-packages',
  test: /node_modules.(@angular.(core|common|platform-browser|cdk)|rxjs|tslib)/,
  minShareCount: 22,
};

/** The sheet that `src/styles/plan.ts` gives to a browser, by a word in the browser's name. */
const setSheets = { iP: 'ios-blue', Android: 'android-blue', '': 'orange' };

/** Names the sheets of the first screen in the start pages: the browser asks for them before it has read any script. */
export const startSheets: Plugin = {
  name: 'start-sheets',
  apply: 'build',
  transformIndexHtml: {
    order: 'post',
    handler(_, { bundle, filename }): HtmlTagDescriptor[] {
      // The bench has a page of its own.
      if (!/pages.(index|browser)\.html$/.test(filename)) return [];
      const assets = Object.values(bundle ?? {}).filter((file) => file.type === 'asset');
      const addressOf = (name: string) => `./${assets.find(({ names }) => names.includes(`${name}.css`))!.fileName}`;
      const sets = Object.entries(setSheets).map(([word, name]) => [word, addressOf(name)]);
      const script = `
      for (const href of [${JSON.stringify(addressOf('common'))}, ${JSON.stringify(sets)}.find(([word]) => navigator.userAgent.includes(word))[1]])
        document.head.append(Object.assign(document.createElement('link'), { rel: 'preload', as: 'style', href }));
    `;
      // A script waits for the sheets that stand before it.
      return [{ tag: 'script', children: script, injectTo: 'head-prepend' }];
    },
  },
};
