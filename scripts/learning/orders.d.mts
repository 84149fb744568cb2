/*
 * Types the digest and the held-back scoring of spoken orders.
 */
import type { SpokenOrder } from '../../src/report/editor/orders.ts';

export function ordersDigest(): Promise<string>;
export function figuresOf(ordersIn: (said: string) => SpokenOrder[]): {
  breaths: number;
  /**
   * Percent of breaths with every word told rightly, not a count.
   */
  words: number;
  orders: number;
};
