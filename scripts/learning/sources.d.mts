/**
 * Declared without parameters, so typed callers get the default reading and learner hashed.
 */
export const sourcesDigest: () => Promise<string>;
