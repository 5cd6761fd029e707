/** Others lead here already. Who builds one of them takes its line into the `screens.ts` of his own feature. */
declare module '../base/screens.ts' {
  interface Screens {
    assistant: [argument: string];
  }
}
export {};
