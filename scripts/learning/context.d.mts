/**
 * Types the digest that `context` stores as `of` beside its weights.
 */
export const contextDigest: () => Promise<string>;
