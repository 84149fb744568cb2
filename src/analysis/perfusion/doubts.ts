/** What makes the numbers of a series' maps doubtful. It stands beside them wherever they are shown or copied. */
import { decimals } from '../../kit/wording/numbers.ts';
import { times } from './core/sliceTable.ts';
import type { DscGroup } from './group.ts';

export function doubtsOf(group: DscGroup): string[] {
  const { guessed } = times(group);
  const doubts = [
    group.perfCut && 'Съёмка закончилась раньше, чем прошёл контраст: значения ненадёжны',
    guessed && `Времени кадров в файлах нет, шаг принят ${decimals(guessed, 2)} с: секунды проверьте`,
  ];
  return doubts.filter((doubt) => typeof doubt === 'string');
}
