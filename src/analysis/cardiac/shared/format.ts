/*
 * Passes numbers on to `figure`, with zero digits by default.
 */
import { figure } from '../../../kit/wording/numbers.ts';

export const fmt = (value: number | null | undefined, digits = 0): string => figure(value, digits);
