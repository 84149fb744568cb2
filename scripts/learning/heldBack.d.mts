/**
 * Types the checks on held-back dictations; `figuresOf` sums up what `readBy` gives.
 */
export const readBy: (program: object) => object[];
/**
 * A percentage is NaN where nothing was judged.
 */
export const figuresOf: (read: object[]) => Record<string, Record<string, number>>;
export const lostWords: (program: object) => string[];
export const marksBy: (program: object) => Record<'dictations' | 'faultless' | 'faultsIn100Gaps', number>;
