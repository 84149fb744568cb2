/*
 * Holds `ordersIn` to minimum figures for words and for orders, after checking that the learned
 * data fits a fresh digest, and checks that the weights have one byte for each trait place.
 */
import { expect, test } from 'vitest';
import { figuresOf, ordersDigest } from '../scripts/learning/orders.mjs';
import learned from '../src/report/editor/learned-orders.json';
import { ordersIn, usual } from '../src/report/editor/orders.ts';
import { pairOf, TRAIT_PLACES } from '../src/report/editor/orderTraits.ts';
import { bytesIn } from '../src/report/placing/learned.ts';

test('it tells orders from words of the report where it has not learned from them; else run `npm run learn orders`', async () => {
  expect(learned.of).toBe(await ordersDigest());
  const { words, orders } = figuresOf(ordersIn);
  expect(words).toBeGreaterThan(87);
  expect(orders).toBeGreaterThan(75);
});

test('it knows every trait, and how usual words are in reports', () => {
  expect(bytesIn(learned.weights)).toHaveLength(TRAIT_PLACES);
  // The first pair reads as a finding, the second as a request, so their ratings must lie apart.
  const pairs = [pairOf('не', 'увеличена'), pairOf('принеси', 'кофе')];
  expect(pairs.map(usual)).toEqual([3, 0]);
});
