/**
 * Types the digest stored with the weights, and the error rates measured on findings held back
 * from learning.
 */
export function contradictionsDigest(): Promise<string>;
/**
 * Percentages with one decimal; NaN if no pair of that sort was read.
 */
export function figures(): Promise<{ untrueStay: number; trueGo: number }>;
