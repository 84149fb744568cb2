/** The pixels of a DSC series while they are worked on. */
import { withPinned } from '../../viewer/display/pixels/pixelCache.ts';
import { Refusal } from '../../viewer/launcher/refusal.ts';
import { type Brain, findBrain, pixelTable } from './core/brain.ts';
import { type DscSliceTable, rows } from './core/sliceTable.ts';
import { type BolusTiming, passage, timing } from './core/timing.ts';
import type { DscGroup } from './group.ts';
import { settingsOf } from './storedSettings.ts';

/** Runs `work` with every image of the table in memory. */
export function withTable<R>(group: DscGroup, work: (table: DscSliceTable) => R | Promise<R>): Promise<R> {
  const table = rows(group);
  return withPinned(table.flat(), () => work(table));
}

export interface Survey extends Brain {
  tm: BolusTiming;
}

/** Mask and timing of the unblurred pixels with the present settings. The table must be pinned. */
export async function survey(group: DscGroup, table: DscSliceTable): Promise<Survey> {
  const settings = settingsOf(group);
  const { threshold } = settings;
  if (group.perfBrain?.threshold !== threshold)
    group.perfBrain = { threshold, found: findBrain(pixelTable(table), threshold) };
  const brain = await group.perfBrain.found;
  return { ...brain, tm: timing(brain.curve, settings) };
}

/** An fMRI has the header of a perfusion series; only its signal tells that no contrast passed. */
export async function requireBolus(group: DscGroup, table: DscSliceTable): Promise<void> {
  const { curve } = await survey(group, table);
  if (passage(curve) === 'none')
    throw new Refusal('Карты перфузии не рассчитаны: по сигналу мозга прохождения контраста нет');
}
