/**
 * Declares for TypeScript the promise of a digest, 16 hexadecimal digits long.
 */
export const readingDigest: () => Promise<string>;
