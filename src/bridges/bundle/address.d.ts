/** Where the component bundle lies; see scripts/component-bundle.ts. */
declare module 'virtual:component-bundle' {
  const address: string;
  export default address;
}
