/**
 * Gives 16 hex digits of a SHA-256 over the bundled word-trait code.
 */
export const marksDigest: () => Promise<string>;
