/**
 * Types every `.wat` import as bytes by default export; the bundler or loader must really deliver
 * them.
 */
declare module '*.wat' {
  const program: Uint8Array<ArrayBuffer>;
  export default program;
}
