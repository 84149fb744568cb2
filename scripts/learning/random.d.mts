/**
 * Declares the seeded generator for TypeScript: the outer call starts a sequence, the inner one
 * draws from it.
 */
export const random: (seed?: number) => () => number;
