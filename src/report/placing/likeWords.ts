/** How like two words are, by what stands before and behind them in reports: «узел» and «очаг», «нижней» and «верхней». */
import { lazily } from '../../base/lazily.ts';
import { bytesIn } from './learned.ts';
import learned from './learned-words.json';

const { size } = learned;
const vectors = lazily(() => bytesIn(learned.vectors));
const places = lazily(() => new Map(learned.words.split(' ').map((word, i) => [word, i * size])));

/** Whether reports have it more than a few times. */
export const isWritten = (word: string): boolean => places().has(word);

/** From -1 to 1; undefined where reports say too little of one of them. */
export function alikeness(one: string, other: string): number | undefined {
  const [a, b] = [places().get(one), places().get(other)];
  if (a === undefined || b === undefined) return undefined;
  const all = vectors();
  let sum = 0;
  for (let i = 0; i < size; i++) sum += all[a + i]! * all[b + i]!;
  return sum / 127 ** 2;
}
