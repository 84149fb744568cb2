/**
 * Sixteen hex digits that change with the texts, templates or topic-learning code.
 */
export const topicsDigest: () => Promise<string>;
