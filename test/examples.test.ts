import { expect, test } from 'vitest';
import { type Agreement, judgeLeftOut } from '../scripts/examples/leftOut.mjs';

/** `npm run examples` asks for all of them, and lists those that fail. */
test('phrases that the program has not read find their section, and are known as findings or as normal', async () => {
  const { sections, quality } = await judgeLeftOut(0, 20);
  const shareRight = ({ asked, wrong }: Agreement) => 1 - wrong.length / asked;
  expect(shareRight(sections)).toBeGreaterThan(0.95);
  expect(shareRight(quality)).toBeGreaterThan(0.95);
});
