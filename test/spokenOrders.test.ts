import { expect, test } from 'vitest';
import { figuresOf, ordersDigest } from '../scripts/learning/orders.mjs';
import learned from '../src/report/editor/learned-orders.json';
import { ordersIn } from '../src/report/editor/orders.ts';

test('it tells orders from words of the report where it has not learned from them; else run `npm run learn orders`', async () => {
  expect(learned.of).toBe(await ordersDigest());
  const { words, orders } = figuresOf(ordersIn);
  expect(words).toBeGreaterThan(87);
  expect(orders).toBeGreaterThan(75);
});
