/**
 * Gives 16 hex digits of a SHA-256 over the bundled traits code and the sorted dictations.
 */
export function carriedDigest(): Promise<string>;
