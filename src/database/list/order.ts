/** The order of the list. Texts are compared by Russian rules, each different text only once. */
import type { SortKey } from './columns.ts';
import type { ListedStudy } from './listedStudy.ts';

export interface Sort {
  key: SortKey;
  /** 1 from the least on, -1 from the greatest. */
  dir: 1 | -1;
}

const { compare } = new Intl.Collator('ru');
const byCode = (a: string, b: string) => (a < b ? -1 : a > b ? 1 : 0);

/** For each text its place among all of them; equal texts share one. */
function ranksOf(texts: string[], order: (a: string, b: string) => number): number[] {
  const places = new Map<string, number>();
  let before: string | undefined;
  let place = 0;
  for (const text of [...new Set(texts)].sort(order)) {
    if (before !== undefined && order(before, text) !== 0) place++;
    places.set(text, place);
    before = text;
  }
  return texts.map((text) => places.get(text)!);
}

export const isTime = (value: unknown): value is number => Number.isFinite(value) && (value as number) > 0;

function valuesOf(list: readonly ListedStudy[], { key, dir }: Sort): number[] {
  // Without a time they come last, whichever way the others go.
  if (key === 'added') return list.map(({ added }) => (isTime(added) ? added : dir * Number.MAX_VALUE));
  if (key === 'count' || key === 'nseries') return list.map((study) => study[key] || 0);
  return ranksOf(
    list.map((study) => study[key] || ''),
    compare,
  );
}

/** Equal ones come from the newest on. With `byOpened`, the study that was opened last comes first. */
export function inOrder(list: readonly ListedStudy[], sort: Sort, byOpened = false): ListedStudy[] {
  const values = byOpened ? list.map(({ opened }) => -opened) : valuesOf(list, sort);
  const dir = byOpened ? 1 : sort.dir;
  const dates = ranksOf(
    list.map(({ date }) => date || ''),
    byCode,
  );
  const times = list.map(({ time }) => time || '');
  const inDay = sort.key === 'date' ? dir : -1;
  return list
    .map((_, i) => i)
    .sort((a, b) => dir * (values[a]! - values[b]!) || dates[b]! - dates[a]! || inDay * byCode(times[a]!, times[b]!))
    .map((i) => list[i]!);
}
