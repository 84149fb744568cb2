/** What the steps and the offers ask of the program. */
import type { SeriesRecord } from '../../base/records/series.ts';
import { showStatus } from '../../kit/status/status.ts';
import { app } from '../../viewer/display/app.ts';
import { searchBrain, setInput } from './arteryChoice.ts';
import { motionText } from './core/motionText.ts';
import { MAPS, nameOf } from './core/settings.ts';
import { gapsOf } from './core/sliceTable.ts';
import { doubtsOf } from './doubts.ts';
import { belongsTo, groupOf, type PerfusionMap, sourceOf } from './group.ts';
import { runMotion } from './headMotion.ts';
import { build } from './mapSeries.ts';
import { requireBolus, withTable } from './signal.ts';
import { NO_SERIES, state } from './state.ts';
import { motionWanted, settingsOf } from './storedSettings.ts';
import { layout } from './viewports.ts';

/**
 * Strings the perfusion steps together for the rest of the program: an unattended run, showing or
 * recalculating the maps, and a summary in words. The order inside `autoRun` matters, because the
 * correction changes the pixels that the artery search reads, and the maps depend on both. Nothing
 * is stored here: moves, settings and maps stay on the group, and the panel's series comes from
 * the shared state.
 */
export type Stage = 'motion' | 'aif' | 'maps';

/** Motion, arteries and maps without a question. Answers whether there is an artery. */
export async function autoRun(source: SeriesRecord, onStage?: (stage: Stage) => void): Promise<boolean> {
  const group = groupOf(source);
  const settings = settingsOf(group);
  // Stands before the first stage, so that a rejection here ends the run before any pixels are
  // moved or arteries searched.
  await withTable(group, (table) => requireBolus(group, table));
  if (motionWanted() && !group.motion) {
    onStage?.('motion');
    // The progress line and the summary tell of a failure; the file's phases still give maps.
    await runMotion(source, true).catch(console.error);
  }
  if (!settings.aif) {
    onStage?.('aif');
    setInput(source, await searchBrain(source));
  }
  onStage?.('maps');
  // `again` is needed because maps that already exist may date from before the correction or the
  // artery.
  await build(source, true);
  // Read afresh and not remembered from the check above, since the search may have brought an
  // artery in the meantime.
  return !!settings.aif;
}

/** Shows the maps of the active viewport's series, and computes them first if there are none. */
export async function open(): Promise<void> {
  const viewport = app.active;
  const source = sourceOf(viewport?.series);
  if (!source) return showStatus(NO_SERIES);
  await build(source);
  // The calculation can take a while. The layout changes only if the same viewport is still active
  // and still shows this group or one of its maps.
  if (viewport && viewport === app.active && belongsTo(source, viewport.series)) layout(source, viewport.image);
}

export async function recalc(): Promise<void> {
  // The panel's series goes before the active viewport's, so the settings being edited are the
  // ones recalculated.
  const source = state.panelSeries ?? sourceOf(app.active?.series);
  if (source) await build(source, true);
}

export interface PerfusionSummary {
  arteries: string;
  motion: string;
  leak: string;
  /** What the maps lack. */
  gaps: string[];
  maps: { id: string; name: string; series: PerfusionMap }[];
}

export function summary(source: SeriesRecord): PerfusionSummary {
  const group = groupOf(source);
  const { aif, leak } = group.perfOpts ?? {};
  const count = aif?.arteries.length;
  const arteries = aif?.auto ? `Артерий: ${count} (найдены автоматически)` : `Артерий: ${count}`;
  const { slices, stopped } = gapsOf(group);
  const [used, taken] = slices;
  const gaps = [
    used < taken && `Срезов: ${used} из ${taken}, остальные сняты не во всех фазах`,
    stopped && 'Последняя фаза снята не полностью и не учтена',
    ...doubtsOf(group),
  ];
  // Names are paired with maps by position, so `perfMaps` has to keep the order of `MAPS`.
  // `perfAbsolute` picks the wording because the maps may be older than the present artery.
  return {
    arteries: aif ? arteries : 'Без артерии: карты относительные',
    motion: group.motion ? `Движение ${motionText(group).short}` : 'Без коррекции движения',
    leak: leak ? 'Поправка на утечку: включена' : 'Поправка на утечку: выключена',
    gaps: gaps.filter((gap) => typeof gap === 'string'),
    maps: (group.perfMaps ?? []).map((series, i) => ({
      id: series.perf,
      name: nameOf(MAPS[i]!, !!group.perfAbsolute),
      series,
    })),
  };
}
