/**
 * Types percentages per kind of passage: `right` and `wrong` count among slips, `kept` among
 * passages already right.
 */
type Figures = Record<'right' | 'wrong' | 'kept', number>;
/**
 * `corrected` gets each held-back passage with its breaths on separate lines.
 */
export const figuresOf: (corrected: (said: string) => string) => Record<'flow' | 'order' | 'said' | 'hard', Figures>;
export const changesDigest: () => Promise<string>;
