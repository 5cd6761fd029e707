/** Address of the component bundle; see scripts/component-bundle.ts. */
declare module 'virtual:component-bundle' {
  const address: string;
  export default address;
}
