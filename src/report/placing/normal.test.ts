/*
 * Holds `saysNormal` to its verdicts on short remarks, which rest on learned weights.
 */
import { expect, test } from 'vitest';
import { saysNormal } from './normal.ts';

// «Без изменений» alone doesn't decide: said of «диски» it is normal, of «очаг» not.
test.each([
  ['печень без изменений', true],
  ['остальные диски без изменений', true],
  ['контуры печени ровные', true],
  ['контуры печени неровные', false],
  ['структура неоднородная', false],
  ['очаг без изменений', false],
  ['левая почка не определяется', false],
  ['правый яичник не виден', false],
])('«%s» is normal: %s', (text, isNormal) => expect(saysNormal(text)).toBe(isNormal));
