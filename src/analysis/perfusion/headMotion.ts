/** Switches the motion correction of a DSC series on and off. */
import type { SeriesRecord } from '../../base/records/series.ts';
import { timeSlicer } from '../../base/yielding.ts';
import { Progress } from '../../kit/progress/progress.ts';
import { Motion } from '../../reformat/motion/motion.ts';
import { dropVolume } from '../../viewer/display/pixels/pixelCache.ts';
import type { DscSliceTable } from './core/sliceTable.ts';
import { type DscGroup, groupOf } from './group.ts';
import { survey, withTable } from './signal.ts';
import { showNewPixels } from './viewports.ts';

/**
 * Switches a group between the file's pixels and motion-corrected ones, and records on the group
 * which of the two it now has. A run waits for the group's previous run, takes off moves that are
 * in force, and then, if asked, surveys the bolus, finds the moves and applies them image by
 * image. Cached volumes and `perfBrain` are dropped along the way, because they were made from the
 * former pixels.
 */
const TASK = 'perf-motion';

async function setMoves(group: DscGroup, table: DscSliceTable, moves: DscGroup['motion'] = null): Promise<void> {
  const breathe = timeSlicer();
  for (const phase of group) dropVolume(phase);
  for (const row of table)
    for (const [phase, image] of row.entries()) {
      Motion.apply([[image]], moves && [moves[phase]!]);
      await breathe();
    }
  Object.assign(group, { motion: moves, perfBrain: null });
}

async function correct(group: DscGroup, table: DscSliceTable): Promise<void> {
  const phases = table[0]!.length;
  const tell = (done: number, total: number) => {
    // The total is twice the phase count, for a first pass and a refinement. With 40 phases,
    // `done` 40 still reads as phase 40 of 40, and 45 reads as refinement, phase 5 of 40.
    const text = done <= phases ? `фаза ${done} из ${phases}` : `уточнение: фаза ${done - phases} из ${phases}`;
    Progress.set(TASK, 'Коррекция движения', done, total, done ? text : '');
  };
  const began = performance.now();
  tell(0, 2 * phases);
  try {
    const { tm } = await survey(group, table);
    await setMoves(group, table, await Motion.correct(table, [tm.skip, tm.baseEnd], tell));
    Progress.finish(TASK, `готово за ${Math.round((performance.now() - began) / 1000)} с`);
  } catch (error) {
    Progress.finish(TASK, 'не удалось', true);
    // An error may come when only some images have been moved, so all of them are set back before
    // the error goes on.
    await setMoves(group, table);
    throw error;
  }
}

/** Always starts from the file's pixels, and leaves these when it fails. Runs of one series wait for each other. */
export function runMotion(source: SeriesRecord, on: boolean): Promise<void> {
  const group = groupOf(source);
  const run = async (table: DscSliceTable) => {
    if (group.motion) await setMoves(group, table);
    if (on) await correct(group, table);
  };
  // `allSettled` never rejects, so a failed earlier run does not keep this one from starting.
  group.motionBusy = Promise.allSettled([group.motionBusy])
    .then(() => withTable(group, run))
    .finally(() => showNewPixels(group));
  return group.motionBusy;
}
