/**
 * Types the digest that dates learned slips, and their percentages.
 */
export const slipsDigest: () => Promise<string>;
/**
 * `right` and `wrong` are shares of slips, `kept` of other passages.
 */
export const figuresOf: (corrected: (breaths: string[]) => string[]) => Record<'right' | 'wrong' | 'kept', number>;
