/** The model's search: the whole volume coarsely to see where the vessels are, then that region finely. */

import type { Volume } from '../../../base/records/volumes.ts';
import { yieldToPage } from '../../../base/yielding.ts';
import { Progress } from '../../../kit/progress/progress.ts';
import type { ModelRun } from './modelRun.ts';
import { type Box, gridOf, type RasGrid, wholeGrid } from './rasGrid.ts';
import { type FoundVessel, NAMES, TUBES } from './tubes.ts';
import { fineBox, vesselLines } from './vesselLines.ts';

export const SEARCH_TASK = { id: 'vessels', label: 'Поиск сосудов' };

const showStage = (done: number, total: number, text: string) =>
  Progress.set(SEARCH_TASK.id, SEARCH_TASK.label, done, total, text, true);

/** Arteries first. `note` hears what is going on. */
export async function findVessels(volume: Volume, run: ModelRun, note: (text: string) => void): Promise<FoundVessel[]> {
  // With the package already there this returns after one status check. Otherwise it downloads,
  // and throws when stopped or when no download is offered, so neither pass starts without the
  // model.
  await run.install('vessels', {
    id: SEARCH_TASK.id,
    label: 'Загрузка модели сосудов',
    say: (amount) =>
      note(amount ? `Скачиваю пакет модели сосудов: ${amount}` : 'Скачиваю пакет модели сосудов, это один раз…'),
  });
  const segment = (pass: 1 | 2, grid: RasGrid, box: Box) => {
    note(`Ищу сосуды, проход ${pass} из 2…`);
    return run.segment([volume, grid, box], pass === 1 ? '3mm' : '1.5mm', NAMES, (block, blocks) => {
      showStage(block, blocks, `этап ${pass} из 3, блок ${block} из ${blocks}`);
      note(
        `Ищу сосуды, проход ${pass} из 2, блок ${block} из ${blocks}. Обычно это занимает несколько минут, работать можно дальше`,
      );
    });
  };
  // The fine cell must stay half the coarse one: `fineBox` doubles coarse places to get fine ones,
  // so coarse cell 50 begins at fine cell 100.
  const [coarse, fine] = [gridOf(volume, 3), gridOf(volume, 1.5)];
  let box: Box | null;
  let labels: Uint8Array;
  try {
    box = fineBox(await segment(1, coarse, wholeGrid(coarse)), coarse.m, fine.m);
    if (!box) return [];
    labels = await segment(2, fine, box);
  } finally {
    // Also after a failure, a stop or an empty first pass. The lines below need only the labels,
    // so the model can go before they are drawn.
    void api.vesselsModel.release();
  }
  return vesselLines([volume, fine, box], labels, async (index) => {
    // Vessels already dealt with, so the count starts at 0 of 15.
    showStage(index, TUBES.length, 'этап 3 из 3, линии сосудов');
    note(`Провожу линии: ${TUBES[index]!.name}`);
    await yieldToPage();
    // Checked after the pause, since a click can only be handled while the page has its turn.
    run.throwIfStopped();
  });
}
