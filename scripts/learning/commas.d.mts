/**
 * Types the digest that `commas` stores as `of` beside its weights.
 */
export const commasDigest: () => Promise<string>;
